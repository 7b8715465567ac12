/*
 * Keeps who operates the register, with clock session, roles and team, and works out from these
 * what that person may do. The answers are functions that read the state at each call: the clock
 * gate is judged from the team flag, readiness, PIN, member and session, the role is found through
 * the member, and permissions follow from both. Other code must keep those fields up to date
 * through the setters, as nothing here fetches them. A reduced copy is persisted and checked field
 * by field when it is read back. The hooks at the end subscribe a component either to a field or
 * function of the store, or to the result of a query.
 */
import { create } from 'zustand'
import { createJSONStorage, persist } from 'zustand/middleware'

import { settings } from '@/constants/settings'
import { isBusinessOwnerTeamMember } from '@/services/domain/team-owner'
import * as rules from '@/services/domain/team-permissions'
import { persistedStoreStorage } from '@/services/platform/kv-storage'
import { resetAtSignOut } from '@/store/account-stores'
import type {
  BuiltInRoleKey,
  ClockSession,
  JobRole,
  PermissionAction,
  PermissionResource,
  PermissionSet,
  StoredClockSession,
  TeamMember,
  TeamSessionReadiness,
} from '@/types/team'
import { isTrue } from '@/utils/is-true'

/**
 * The data without the functions. initialState must give each field a start value, and
 * clearTeamData returns to exactly those values.
 */
interface Team {
  /** Null is the owner, working without a member. */
  currentTeamMember: TeamMember | null
  /**
   * The setters turn is_active into a real boolean, which isClockedIn relies on by comparing with
   * true.
   */
  currentSession: ClockSession | null
  /**
   * While this is 'restoring', a register with team members stays locked, whoever is set as
   * operator.
   */
  sessionReadiness: TeamSessionReadiness
  /** A PIN was entered since the register was last locked. */
  teamPinValidated: boolean
  teamMembers: TeamMember[]
  /**
   * Searched by a member's job_role_id; a hit here goes before the role joined to the member.
   */
  jobRoles: JobRole[]
  isLoading: boolean
  /**
   * A Date in memory but text in storage, so merge has to rebuild it.
   */
  lastSynced: Date | null
  /** Somebody other than the owner works here, so operators must clock in. */
  clockGateHasTeamMembers: boolean
}

interface TeamActions {
  setCurrentTeamMember: (member: TeamMember | null) => void
  setCurrentSession: (session: StoredClockSession | null) => void
  /**
   * Changes session and member in one update, so no subscriber sees the new member with the old
   * session. The two single setters each leave the other field as it was.
   */
  setActiveTeamContext: (session: StoredClockSession | null, member: TeamMember | null) => void
  setSessionReadiness: (readiness: TeamSessionReadiness) => void
  setTeamPinValidated: (isValidated: boolean) => void
  setTeamMembers: (members: TeamMember[]) => void
  setJobRoles: (roles: JobRole[]) => void
  setLoading: (isLoading: boolean) => void
  setLastSynced: (time: Date) => void
  setClockGateHasTeamMembers: (hasTeamMembers: boolean) => void
  clearTeamData: () => void
}

/** What is asked of the operator without arguments. */
interface OperatorQueries {
  /**
   * Null without a member, and also for a member who has no role.
   */
  getCurrentRole: () => JobRole | null
  getCurrentTeamMemberRole: () => JobRole | null
  getCurrentRoleKey: () => BuiltInRoleKey
  getCurrentPermissions: () => PermissionSet
  isOwner: () => boolean
  /**
   * Looks at the session alone, so it can be true while the gate is locked.
   */
  isClockedIn: () => boolean
  isClockGateLocked: () => boolean
  /** Null for the owner, whose sales and reports are not a member's. */
  getEffectiveTeamMember: () => TeamMember | null
  /**
   * Null while the gate is locked and for an owner who is set as member, even if a session is
   * stored.
   */
  getEffectiveSession: () => ClockSession | null
  isBusinessOwnerMode: () => boolean
  canAccessAllData: () => boolean
  canAccessAdminFeatures: () => boolean
  canAccessFullSettings: () => boolean
  canViewAllTickets: () => boolean
  canEndDay: () => boolean
  canDeleteTicketItems: () => boolean
  canCompleteTickets: () => boolean
  canChargeCart: () => boolean
  canVoidTickets: () => boolean
  canCreateTickets: () => boolean
  canEditTickets: () => boolean
  canReadInventory: () => boolean
  canCreateInventory: () => boolean
  canEditInventory: () => boolean
  canReadTeam: () => boolean
  canCreateTeam: () => boolean
  canEditTeam: () => boolean
}

interface TeamQueries extends OperatorQueries {
  hasPermission: (resource: PermissionResource, action: PermissionAction) => boolean
  getTeamMemberById: (id: string) => TeamMember | null
  getJobRoleById: (id: string) => JobRole | null
}

export type TeamStore = Team & TeamActions & TeamQueries

/**
 * When on, only the sync time and the gate flag are written and read back; when off, members,
 * roles, operator and session are too.
 */
const { slimTeamPersistence } = settings.performanceFeatures

/**
 * Starting at 'restoring' without a PIN means that a gate flag read from storage locks the
 * register at once, until the session has been looked up and a PIN entered.
 */
const initialState: Team = {
  currentTeamMember: null,
  currentSession: null,
  sessionReadiness: 'restoring',
  teamPinValidated: false,
  teamMembers: [],
  jobRoles: [],
  isLoading: false,
  lastSynced: null,
  clockGateHasTeamMembers: false,
}

/**
 * Copies the session rather than changing the caller's object, and passes null through. A stored
 * is_active of 1 becomes true, 0 or a missing value false.
 */
const withActiveFlag = (session: StoredClockSession | null): ClockSession | null =>
  session && { ...session, is_active: isTrue(session.is_active) }

/**
 * Built once and shared, so the answer without a member is the same object each time. A new object
 * per call would look like a change to useCurrentPermissions.
 */
const allAccess = rules.createAllAccessPermissions()
const noAccess = rules.createEmptyPermissions()

/** Every tab, tile and button asks for them at every change of the store, so this remembers the last answer. */
function rememberPermissions() {
  // One entry is enough, as only the current operator is asked about; switching members simply
  // replaces it.
  let last: { member: TeamMember; role: JobRole | null; permissions: PermissionSet } | undefined
  return (member: TeamMember, role: JobRole | null): PermissionSet => {
    // Compares identity, not content: a role or member changed in place would keep its old
    // permissions, so updates must bring new objects. On the first call last is undefined, the
    // first test is true and last.role is not read.
    if (last?.member !== member || last.role !== role) {
      const permissions = rules.resolveEffectivePermissions({
        rolePermissions: role?.permissions,
        memberPermissions: member.permissions,
        roleName: role?.name,
        roleLevel: role?.level,
      })
      last = { member, role, permissions }
    }
    return last.permissions
  }
}

/** Who operates this register, and what that person may do. */
export const useTeamStore = create<TeamStore>()(
  persist(
    (set, get) => {
      // Created inside the store's creator, so the remembered answer lasts as long as the store.
      const permissionsOf = rememberPermissions()
      // The owner passes without the rule being asked. While the gate is locked isOwner() is
      // false, and the rule then gets 'staff' and no access if no member is set, or the member's
      // own role key and permissions if one is.
      const ownerOr = (may: (roleKey: BuiltInRoleKey, permissions: PermissionSet) => boolean) => () =>
        get().isOwner() || may(get().getCurrentRoleKey(), get().getCurrentPermissions())
      // Unlike ownerOr this goes through hasPermission, so a locked gate always gives false. get()
      // is called only inside the returned function, because the state does not exist yet while
      // this object is being built.
      const permitted = (resource: PermissionResource, action: PermissionAction) => () =>
        get().hasPermission(resource, action)

      // Hides the member when nobody has passed the gate, and when the owner is signed in as a
      // member, so that the owner's sales are not counted as a member's.
      const hidesOperator = () =>
        get().isClockGateLocked() || (get().currentTeamMember !== null && get().isOwner())

      return {
        ...initialState,

        // Leaves session and PIN flag untouched, so a new operator does not by this alone pass or
        // close the gate.
        setCurrentTeamMember: (currentTeamMember) => set({ currentTeamMember }),
        setCurrentSession: (session) => set({ currentSession: withActiveFlag(session) }),
        setActiveTeamContext: (session, currentTeamMember) =>
          set({ currentSession: withActiveFlag(session), currentTeamMember }),
        setSessionReadiness: (sessionReadiness) => set({ sessionReadiness }),
        setTeamPinValidated: (teamPinValidated) => set({ teamPinValidated }),
        setTeamMembers: (teamMembers) => set({ teamMembers }),
        setJobRoles: (jobRoles) => set({ jobRoles }),
        setLoading: (isLoading) => set({ isLoading }),
        setLastSynced: (lastSynced) => set({ lastSynced }),
        setClockGateHasTeamMembers: (clockGateHasTeamMembers) => set({ clockGateHasTeamMembers }),
        // set merges, so the data goes back to its start values while the functions stay.
        clearTeamData: () => set(initialState),

        getCurrentRole() {
          const { currentTeamMember: member, jobRoles } = get()
          if (!member) return null
          // The list comes first so that a role changed through setJobRoles takes effect without
          // reloading the member, whose joined role may be older. If neither is there, the result
          // is null.
          return jobRoles.find(({ id }) => id === member.job_role_id) ?? member.job_role ?? null
        },
        getCurrentTeamMemberRole: () => get().getCurrentRole(),

        getCurrentRoleKey() {
          const member = get().currentTeamMember
          // No member means the owner alone if the gate is open. With team members the gate is
          // locked without a member, so the key is then 'staff'.
          if (!member) return get().isClockGateLocked() ? 'staff' : 'owner'
          const role = get().getCurrentRole()
          // Ownership is decided before the role name is looked at. The key does not depend on the
          // gate here, so a member keeps the rank while the register is locked.
          return isBusinessOwnerTeamMember(member, role) ? 'owner' : rules.resolveBuiltInRoleKey(role?.name)
        },

        getCurrentPermissions() {
          const member = get().currentTeamMember
          // Follows the same split as the role key: the owner alone has full access, an unknown
          // operator none.
          if (!member) return get().isClockGateLocked() ? noAccess : allAccess
          return permissionsOf(member, get().getCurrentRole())
        },

        // The order of the tests matters. The team flag comes first, so that an owner without
        // staff is not held up by the 'restoring' start. Readiness and PIN come next and bind the
        // owner too, and only then is the owner excused from clocking in. Example: a manager with
        // a PIN whose session has is_active false passes the first three tests and is locked by
        // the last.
        isClockGateLocked() {
          const { currentTeamMember, currentSession, ...state } = get()
          if (!state.clockGateHasTeamMembers) return false
          if (state.sessionReadiness === 'restoring' || !state.teamPinValidated) return true
          if (isBusinessOwnerTeamMember(currentTeamMember, state.getCurrentRole())) return false
          // A missing session counts like an inactive one.
          return !currentTeamMember || !currentSession?.is_active
        },

        // The gate is asked first, so neither ownership nor a role gives any right on a locked
        // register.
        hasPermission: (resource, action) =>
          !get().isClockGateLocked() &&
          (get().isOwner() || rules.hasPermission(get().getCurrentPermissions(), resource, action)),
        // The gate is checked here because an owner set as member keeps the key 'owner' after a
        // lock. getCurrentRoleKey and isClockGateLocked must not call isOwner in turn, or the
        // calls would never end.
        isOwner: () => !get().isClockGateLocked() && get().getCurrentRoleKey() === 'owner',
        isClockedIn: () => get().currentSession?.is_active === true,
        isBusinessOwnerMode: () => get().isOwner(),
        // Returns the stored object itself, so a hook on it sees a change only when the member is
        // replaced.
        getEffectiveTeamMember: () => (hidesOperator() ? null : get().currentTeamMember),
        getEffectiveSession: () => (hidesOperator() ? null : get().currentSession),
        getTeamMemberById: (id) => get().teamMembers.find((member) => member.id === id) ?? null,
        getJobRoleById: (id) => get().jobRoles.find((role) => role.id === id) ?? null,

        canAccessAllData: ownerOr(rules.canAccessAllData),
        canAccessAdminFeatures: ownerOr(rules.canAccessAdminFeatures),
        canAccessFullSettings: ownerOr(rules.canAccessFullSettings),
        canViewAllTickets: ownerOr(rules.canViewAllTickets),
        canEndDay: ownerOr(rules.canEndDay),
        canDeleteTicketItems: ownerOr((_, permissions) => rules.canDeleteTicketItems(permissions)),
        canCompleteTickets: ownerOr((_, permissions) => rules.canCompleteTicket(permissions)),
        canChargeCart: ownerOr((_, permissions) => rules.canChargeCart(permissions)),
        canVoidTickets: ownerOr((_, permissions) => rules.canVoidTicket(permissions)),
        canCreateTickets: permitted('pos', 'create'),
        canEditTickets: permitted('pos', 'update'),
        canReadInventory: permitted('inventory', 'read'),
        canCreateInventory: permitted('inventory', 'create'),
        canEditInventory: permitted('inventory', 'update'),
        canReadTeam: permitted('team', 'read'),
        canCreateTeam: permitted('team', 'create'),
        canEditTeam: permitted('team', 'update'),
      }
    },
    {
      name: 'team-store',
      version: 2,
      storage: createJSONStorage(() => persistedStoreStorage, {
        // Runs for nested fields as well, so the PIN is left out of each member in a list too; a
        // field given as undefined is not written.
        replacer: (field, value) => (field === 'pin_code' ? undefined : value),
      }),
      // Readiness and the PIN flag are not written in either mode, so each restart asks for both
      // again.
      partialize: ({ lastSynced, clockGateHasTeamMembers, ...state }): Partial<Team> => ({
        lastSynced,
        clockGateHasTeamMembers,
        ...(!slimTeamPersistence && {
          teamMembers: state.teamMembers,
          jobRoles: state.jobRoles,
          currentTeamMember: state.currentTeamMember,
          currentSession: state.currentSession,
        }),
      }),
      // `merge` can read a copy of any version.
      migrate: (stored) => stored as Partial<Team>,
      merge(stored, state) {
        // Stored data can be absent or have any shape despite the cast, hence the empty fallback
        // and the checks below.
        const copy = (stored ?? {}) as Partial<Team>
        // Later entries win: the copy goes over the current state, then the two checked fields go
        // over the raw ones. The flag must be exactly true, so a text "true" gives false.
        return {
          ...state,
          ...(!slimTeamPersistence && copy),
          lastSynced: copy.lastSynced ? new Date(copy.lastSynced) : null,
          clockGateHasTeamMembers: copy.clockGateHasTeamMembers === true,
        }
      },
    },
  ),
)

resetAtSignOut(() => useTeamStore.getState().clearTeamData(), useTeamStore)

/**
 * Rerenders only when the named entry is replaced. The functions in the store stay the same, so a
 * hook on one of them causes no rerender when the operator changes.
 */
const member = <Name extends keyof TeamStore>(name: Name) =>
  function useMember() {
    return useTeamStore((state) => state[name])
  }

/**
 * Runs the query at each store change and rerenders if the result is not identical. A query used
 * here must therefore return a plain value or a stable object, not one built anew per call.
 */
const answer = <Name extends keyof OperatorQueries>(name: Name) =>
  function useAnswer() {
    return useTeamStore((state) => state[name]() as ReturnType<OperatorQueries[Name]>)
  }

export const useCurrentTeamMember = member('currentTeamMember')
export const useCurrentSession = member('currentSession')
export const useTeamSessionReadiness = member('sessionReadiness')
export const useTeamPinValidated = member('teamPinValidated')
export const useTeamMembers = member('teamMembers')
export const useJobRoles = member('jobRoles')
export const useTeamLoading = member('isLoading')
export const useLastSynced = member('lastSynced')
export const useClockGateHasTeamMembers = member('clockGateHasTeamMembers')

export const useCurrentRoleKey = answer('getCurrentRoleKey')
export const useCurrentPermissions = answer('getCurrentPermissions')
export const useIsClockGateLocked = answer('isClockGateLocked')
export const useIsBusinessOwnerMode = answer('isBusinessOwnerMode')
/**
 * Null has two meanings here, the owner or a locked register; useIsClockGateLocked tells them
 * apart.
 */
export const useEffectiveTeamMember = answer('getEffectiveTeamMember')
export const useEffectiveSession = answer('getEffectiveSession')
export const useCanAccessAdminFeatures = answer('canAccessAdminFeatures')
export const useCanAccessFullSettings = answer('canAccessFullSettings')
export const useCanDeleteTicketItems = answer('canDeleteTicketItems')
export const useCanCompleteTickets = answer('canCompleteTickets')
export const useCanChargeCart = answer('canChargeCart')
export const useCanCreateTickets = answer('canCreateTickets')
export const useCanEditTickets = answer('canEditTickets')
export const useCanVoidTickets = answer('canVoidTickets')
export const useCanViewAllTickets = answer('canViewAllTickets')
export const useCanEndDay = answer('canEndDay')
export const useCanReadInventory = answer('canReadInventory')
export const useCanCreateInventory = answer('canCreateInventory')
export const useCanEditInventory = answer('canEditInventory')
export const useCanReadTeam = answer('canReadTeam')
export const useCanCreateTeam = answer('canCreateTeam')
export const useCanEditTeam = answer('canEditTeam')

// These give the function itself, for a screen that needs the answer at a tap.
export const useHasPermission = member('hasPermission')
/**
 * Must be called to get the answer, as the function itself is always truthy;
 * useIsBusinessOwnerMode gives the same answer as a value that rerenders.
 */
export const useIsOwner = member('isOwner')
export const useIsClockedIn = member('isClockedIn')
export const useCanAccessAllData = member('canAccessAllData')
export const useGetTeamMemberById = member('getTeamMemberById')
export const useGetJobRoleById = member('getJobRoleById')
export const useCurrentTeamMemberRole = member('getCurrentTeamMemberRole')
/**
 * The setters keep their identity, so they can stand in an effect's dependencies without running
 * it again.
 */
export const useSetCurrentTeamMember = member('setCurrentTeamMember')
export const useSetCurrentSession = member('setCurrentSession')
export const useSetActiveTeamContext = member('setActiveTeamContext')
export const useSetTeamSessionReadiness = member('setSessionReadiness')
export const useSetTeamPinValidated = member('setTeamPinValidated')
export const useSetTeamMembers = member('setTeamMembers')
export const useSetJobRoles = member('setJobRoles')
export const useSetTeamLoading = member('setLoading')
export const useSetLastSynced = member('setLastSynced')
export const useSetClockGateHasTeamMembers = member('setClockGateHasTeamMembers')
export const useClearTeamData = member('clearTeamData')
