/*
 * Gathers the functions of the neighbouring modules into one object and holds the state of who
 * works at this register. Functions that need that state are bound with the instance as their
 * first argument, and read or change it as an `Operator`. The others are assigned as they are.
 * Since these members are instance fields and not prototype methods, they can be passed on
 * detached and still reach the same state.
 */
import { mayDeviceBeOnline } from '@/services/platform/online'
import type {
  ClockSession,
  JobRole,
  PermissionAction,
  PermissionResource,
  ShiftLog,
  StoredClockSession,
  TeamMember,
} from '@/types/team'

import { memberCanAccessLocation } from '@/services/domain/team-owner'
import { hasPermission, resolveEffectivePermissions } from '@/services/domain/team-permissions'
import {
  syncOfflineClockSessions,
  teamSyncService,
} from '@/services/domain/team-service/offline/team-sync-service'
import { sendTeamMemberAccessEmail } from './access-email'
import { autoClockOutActiveSessions } from './auto-clock-out'
import { getCurrentActiveSession } from './backend-sessions'
import * as clock from './clock'
import * as gate from './clock-gate'
import { endIfClosedElsewhere } from './closed-elsewhere'
import * as directory from './directory'
import { findLocalSession } from './local-sessions'
import * as roles from './job-roles'
import * as records from './member-records'
import * as members from './members'
import { type Operator, setOperator } from './operator'
import { ensureOwnerTeamMember } from './owner-member'
import * as pins from './pin-sign-in'
import * as copies from './session-copies'
import * as shifts from './shifts'

/** The staff: who they are, who may work here, and who does. */
export class TeamService implements Operator {
  private static instance?: TeamService

  /**
   * Makes the instance on the first call and returns the same one afterwards. Use this and not the
   * constructor: a second instance would have an operator of its own.
   */
  static getInstance(): TeamService {
    return (TeamService.instance ??= new TeamService())
  }

  /**
   * These three describe one operator and belong together; `setOperator` is given all of them at
   * once. They start as null with each new instance, until a stored session is taken up or
   * somebody clocks in.
   */
  currentSession: ClockSession | null = null
  currentTeamMember: TeamMember | null = null
  currentShiftLog: ShiftLog | null = null

  // Roles

  getJobRoles = roles.getJobRoles
  /**
   * Assigned without `bind`, since no operator is passed to these. The same goes for the member
   * functions below.
   */
  getJobRoleById = roles.getJobRoleById
  createJobRole = roles.createJobRole
  updateJobRole = roles.updateJobRole
  deleteJobRole = roles.deleteJobRole
  ensureBuiltInRoles = roles.ensureBuiltInRoles

  // Members

  ensureOwnerTeamMember = ensureOwnerTeamMember
  isActiveNonOwnerTeamMember = members.isActiveNonOwnerTeamMember
  memberCanAccessLocation = memberCanAccessLocation
  getTeamMembers = members.getTeamMembers
  getTeamMemberById = members.getTeamMemberById
  requireOnTeam = members.requireOnTeam
  createTeamMember = members.createTeamMember
  updateTeamMember = members.updateTeamMember
  deleteTeamMember = members.deleteTeamMember
  toggleTeamMemberStatus = members.toggleTeamMemberStatus
  generateUniquePin = members.generateUniquePin
  sendTeamMemberAccessEmail = sendTeamMemberAccessEmail
  authenticateWithPin = pins.authenticateWithPin
  refreshCachedPinInBackground = pins.refreshCachedPinInBackground

  /** For any member. What the operator may do, the team store tells. */
  hasPermission = (member: TeamMember | null, resource: PermissionResource, action: PermissionAction) =>
    Boolean(member?.permissions) &&
    hasPermission(
      resolveEffectivePermissions({
        rolePermissions: member?.job_role?.permissions,
        memberPermissions: member?.permissions,
        roleName: member?.job_role?.name,
        roleLevel: member?.job_role?.level,
      }),
      resource,
      action,
    )

  // The operator of this register

  getCurrentTeamMember = () => this.currentTeamMember
  getCurrentShiftLog = () => this.currentShiftLog
  /**
   * False without a session, and also for a session that is still held here but no longer active.
   */
  isTeamMemberClockedIn = () => this.currentSession?.is_active === true
  /**
   * Lets go of the operator without writing a clock-out. A session that is still open in the
   * device's store can be taken up again by `findLocalSession`.
   */
  clearCurrentSession = () => setOperator(this, null, null, null)

  /**
   * Changes the member alone. The session and the shift log stay, so the caller has to keep the
   * three in agreement.
   */
  setCurrentTeamMember = (member: TeamMember | null) => {
    this.currentTeamMember = member
  }

  /**
   * Null passes straight through, and a stored row is converted just as `takeUp` does it. The
   * member and the shift log are not touched.
   */
  setCurrentSession = (session: StoredClockSession | null) => {
    this.currentSession = session && copies.toClockSession(session)
  }

  // The clock

  clockIn = clock.clockIn.bind(null, this)
  /**
   * `bind` fills in the first parameter: `teamService.clockOut(id, notes)` runs
   * `clock.clockOut(teamService, id, notes)`.
   */
  clockOut = clock.clockOut.bind(null, this)
  /**
   * Not bound, because these two write only on the transaction they are given. Call them inside
   * the one that saves the session.
   */
  writeClockInSideEffects = clock.writeClockInSideEffects
  writeClockOutSideEffects = clock.writeClockOutSideEffects
  getCurrentActiveSession = getCurrentActiveSession.bind(null, this)
  findLocalSession = findLocalSession.bind(null, this)
  endIfClosedElsewhere = endIfClosedElsewhere.bind(null, this)
  autoClockOutActiveSessions = autoClockOutActiveSessions.bind(null, this)
  cachePendingClockSession = copies.cachePendingClockSession
  markPendingClockOut = copies.markPendingClockOut
  getCachedPendingSessionById = copies.getCachedPendingSessionById
  /**
   * The wrapper keeps `teamSyncService` as the receiver of the call, which a bare reference to its
   * method would lose.
   */
  noteSeen = (sessionId: string, time: string) => teamSyncService.noteSeen(sessionId, time)
  getTeamMemberSessions = records.getTeamMemberSessions

  // Who has to clock in

  getTeamClockGateStatus = gate.getTeamClockGateStatus.bind(null, this)
  hasNonOwnerTeamMembers = gate.hasNonOwnerTeamMembers
  getNonOwnerTeamMemberCount = gate.getNonOwnerTeamMemberCount

  // Shifts and sales

  getActiveShiftLog = shifts.getActiveShiftLog.bind(null, this)
  startShift = shifts.startShift.bind(null, this)
  endShift = shifts.endShift.bind(null, this)
  getAssignedShiftForToday = shifts.getAssignedShiftForToday
  recordSale = records.recordSale.bind(null, this)
  getTeamMemberSales = records.getTeamMemberSales
  updatePaymentTeamMember = records.updatePaymentTeamMember

  // Copies on this device, and what it has still to send

  cacheJobRolesOffline = (list: JobRole[]) => teamSyncService.cacheJobRoles(list)
  cacheTeamMembersOffline = (list: TeamMember[]) => teamSyncService.cacheTeamMembers(list)
  /**
   * Taken from `directory` and not straight from `teamSyncService`, because there each copy has
   * its permissions normalized first.
   */
  getCachedJobRoles = directory.getCachedJobRoles
  getCachedTeamMembers = directory.getCachedTeamMembers
  syncClockDataInBackground = clock.syncClockDataInBackground
  syncOfflineClockSessions = syncOfflineClockSessions
  getPendingClockSyncCount = () => teamSyncService.getPendingSyncCount()

  /**
   * Await the answer, as the neighbouring modules do: a promise tested without `await` counts as
   * true.
   */
  isOnline = mayDeviceBeOnline
  /**
   * Trims and picks, but does not check the form of an id: `'  '` with the fallback `' a1 '` gives
   * `'a1'`, and two blanks give null.
   */
  normalizeUuid = directory.normalizeUuid
  normalizeJobRole = directory.normalizeJobRole
  normalizeTeamMember = directory.normalizeTeamMember
}

export const teamService = TeamService.getInstance()
