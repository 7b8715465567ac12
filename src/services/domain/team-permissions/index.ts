/*
 * Turns whatever is stored with a role or a member into a complete permission set and answers
 * access questions from it. Role data goes through normalizePermissions, which understands sets,
 * older keys and "*" and may add derived actions; resolveEffectivePermissions then lays the
 * member's own decisions over the result. Role names are matched to built-in keys, and several
 * access checks near the end let such a key pass whatever the permissions say. Stored input is
 * treated as unknown: only real booleans count.
 */
import type {
  BuiltInRoleKey,
  BuiltInRoleTemplate,
  MemberPermissionOverrides,
  PermissionAction,
  PermissionResource,
  PermissionSet,
  PosPermissionActions,
} from '@/types/team'

import { legacyGrants, type GrantedActions } from './legacy'

export const PERMISSION_RESOURCES = [
  'pos',
  'team',
  'reports',
  'inventory',
  'customers',
  'settings',
] as const satisfies readonly PermissionResource[]

const CRUD = ['create', 'read', 'update', 'delete'] as const
const POS_ACTIONS = [...CRUD, 'complete_ticket', 'charge_cart', 'void_ticket'] as const

export const actionsOf = (resource: PermissionResource): readonly PermissionAction[] =>
  resource === 'pos' ? POS_ACTIONS : CRUD

/**
 * Asks decide about every pair in the tables: 7 actions for pos and 4 for each of the 5 others
 * make 27 booleans. Denied actions are written as false, not left out; this is what keeps
 * derivePosActions from adding to a set that was normalised before.
 */
const buildPermissions = (
  decide: (resource: PermissionResource, action: PermissionAction) => boolean,
): PermissionSet =>
  Object.fromEntries(
    PERMISSION_RESOURCES.map((resource) => [
      resource,
      Object.fromEntries(actionsOf(resource).map((action) => [action, decide(resource, action)])),
    ]),
  ) as PermissionSet

/**
 * A resource that the grants don't mention counts as not granted.
 */
const grants = (granted: GrantedActions, resource: PermissionResource, action: PermissionAction) =>
  (granted[resource] as readonly PermissionAction[] | undefined)?.includes(action) ?? false

const grant = (granted: GrantedActions) =>
  buildPermissions((resource, action) => grants(granted, resource, action))

export const createEmptyPermissions = () => buildPermissions(() => false)
export const createAllAccessPermissions = () => buildPermissions(() => true)
export const createCustomRoleStarterPermissions = () =>
  grant({ pos: ['create', 'read', 'update'], customers: ['read'] })

/**
 * The level is also a threshold: normalizePermissions takes a stored role as built-in only if it
 * stands at least this high. Changing a level here therefore changes which saved roles get derived
 * actions. The permission sets are built once and shared by all readers, so copy one before
 * editing it.
 */
export const BUILT_IN_ROLE_TEMPLATES: readonly BuiltInRoleTemplate[] = [
  {
    key: 'owner',
    name: 'Owner',
    level: 100,
    description: 'Full access to all POS sections, reports, team management, and settings.',
    permissions: createAllAccessPermissions(),
  },
  {
    key: 'manager',
    name: 'Manager',
    level: 80,
    description: 'Run daily operations, manage tickets, reports, inventory, customers, and team members.',
    permissions: grant({
      pos: POS_ACTIONS,
      team: CRUD,
      reports: ['read'],
      inventory: CRUD,
      customers: CRUD,
      settings: ['read', 'update'],
    }),
  },
  {
    key: 'cashier',
    name: 'Cashier',
    level: 50,
    description: 'Access the sales floor, work tickets, serve customers, and complete checkout.',
    permissions: grant({
      pos: ['create', 'read', 'update', 'complete_ticket', 'charge_cart', 'void_ticket'],
      inventory: ['read'],
      customers: ['create', 'read', 'update'],
    }),
  },
  {
    key: 'staff',
    name: 'Sales Associate',
    level: 20,
    description: 'Take and update tickets with limited access outside the core POS workflow.',
    permissions: grant({
      pos: ['create', 'read', 'update', 'charge_cart', 'void_ticket'],
      inventory: ['read'],
      customers: ['read'],
    }),
  },
]

/**
 * Keys must be lower case and without outer spaces, because the look-up brings names into that
 * form first.
 */
const builtInRoleKeys = new Map<string, BuiltInRoleKey>([
  ['owner', 'owner'],
  ['manager', 'manager'],
  ['cashier', 'cashier'],
  ...['staff', 'staff/sales associate', 'sales associate', 'sales', 'associate'].map(
    (name) => [name, 'staff'] as const,
  ),
])

export const resolveBuiltInRoleKey = (roleName?: string | null): BuiltInRoleKey =>
  builtInRoleKeys.get((roleName ?? '').toLowerCase().trim()) ?? 'custom'

/**
 * Null for a custom name, which normalizePermissions takes as the sign of a role that may need
 * derived actions.
 */
export function getBuiltInRoleTemplate(roleName?: string | null): BuiltInRoleTemplate | null {
  const key = resolveBuiltInRoleKey(roleName)
  return BUILT_IN_ROLE_TEMPLATES.find((template) => template.key === key) ?? null
}

type Stored = Record<string, unknown>

/**
 * Arrays and text give null, even text that holds JSON: nothing is parsed here.
 */
const asRecord = (value: unknown): Stored | null =>
  typeof value === 'object' && value !== null && !Array.isArray(value) ? (value as Stored) : null

/** Older versions derived these three actions from others. A stored boolean always wins. */
function derivePosActions(pos: Stored): Partial<PosPermissionActions> {
  const mayChange = pos.update === true
  // Charging follows from any of three actions, the other two from update alone. So { create: true
  // } adds only charge_cart.
  const older = {
    complete_ticket: mayChange,
    charge_cart: mayChange || pos.create === true || pos.complete_ticket === true,
    void_ticket: mayChange,
  }
  // Only a boolean blocks derivation; null or 1 counts as undecided. { update: true, void_ticket:
  // false } yields complete_ticket and charge_cart.
  return Object.fromEntries(
    Object.entries(older).filter(([action, may]) => may && typeof pos[action] !== 'boolean'),
  )
}

/** A complete set from whatever is stored with a role: sets, older keys, "*" or nothing. */
export function normalizePermissions(
  stored: unknown,
  roleName?: string | null,
  roleLevel?: number | null,
): PermissionSet {
  const record = asRecord(stored) ?? {}
  // This comes before all else, so "*" outweighs even a false stored beside it.
  if (record['*'] === true) return createAllAccessPermissions()

  const older = Object.keys(legacyGrants).filter((key) => record[key] === true)
  // Either source is enough. A false in the set doesn't cancel an older key: { "pos:orders": true,
  // pos: { read: false } } still allows reading.
  const permissions = buildPermissions(
    (resource, action) =>
      asRecord(record[resource])?.[action] === true ||
      older.some((key) => grants(legacyGrants[key]!, resource, action)),
  )
  const template = getBuiltInRoleTemplate(roleName)
  // A missing level counts as the template's own. A role named Cashier is left as stored from
  // level 50 up; at 49 it goes on to derivation.
  if (template && (roleLevel ?? template.level) >= template.level) return permissions
  // Derivation reads the raw record, since the finished set already has a boolean for every action
  // and would block all of it. For the same reason, rights that come from older keys derive
  // nothing.
  return { ...permissions, pos: { ...permissions.pos, ...derivePosActions(asRecord(record.pos) ?? {}) } }
}

/** The override decides alone: once normalised, it names every action. */
export const mergePermissions = (
  _base: unknown,
  override: unknown,
  roleName?: string | null,
): PermissionSet => normalizePermissions(override, roleName)

/** Older versions marked overrides instead of naming the mode. */
const isOverride = (stored: Stored | null): stored is Stored =>
  stored?.override_mode === 'member' || stored?.__member_permission_overrides__ === true

/** A member's own overrides; an empty record without any. */
export function normalizeMemberPermissionOverrides(stored: unknown): MemberPermissionOverrides {
  const record = asRecord(stored)
  if (!isOverride(record)) return {}
  // Keeps false as well as true, and leaves out resources without a decision, so that the role
  // goes on deciding those.
  const decisions = PERMISSION_RESOURCES.flatMap((resource) => {
    const entry = asRecord(record[resource]) ?? {}
    const decided = actionsOf(resource).filter((action) => typeof entry[action] === 'boolean')
    return decided.length > 0
      ? [[resource, Object.fromEntries(decided.map((action) => [action, entry[action]]))]]
      : []
  })
  return { override_mode: 'member', ...Object.fromEntries(decisions) }
}

/**
 * Both values are written even when false: a switch that is off is a denial and beats the role,
 * not a return to it.
 */
export const buildMemberPermissionOverrides = (allowed: {
  allowTicketItemDelete: boolean
  allowTicketChargeComplete: boolean
}): MemberPermissionOverrides => ({
  override_mode: 'member',
  pos: { delete: allowed.allowTicketItemDelete, complete_ticket: allowed.allowTicketChargeComplete },
})

/** What an operator may do: the role's rights, then the member's own denials and grants. */
export function resolveEffectivePermissions(sources: {
  rolePermissions?: unknown
  memberPermissions?: unknown
  roleName?: string | null
  roleLevel?: number | null
}): PermissionSet {
  const rolePermissions = normalizePermissions(sources.rolePermissions, sources.roleName, sources.roleLevel)
  const overrides = asRecord(sources.memberPermissions)
  // Without the mode the record is ignored entirely. A complete set has false for everything not
  // granted, and reading those as denials would wipe out the role's rights.
  if (!isOverride(overrides)) return rolePermissions
  // No role name is passed, so the member's own update also brings the derived ticket actions.
  const granted = normalizePermissions(overrides)
  // Denials are read from the raw record, because in the normalised set an undecided action is
  // false too. With role { delete: true }, a stored false gives false, while a missing entry
  // leaves the role's true.
  return buildPermissions(
    (resource, action) =>
      asRecord(overrides[resource])?.[action] !== false &&
      (hasPermission(granted, resource, action) || hasPermission(rolePermissions, resource, action)),
  )
}

type MaybePermissions = PermissionSet | null | undefined

/**
 * Missing permissions or a missing resource mean no.
 */
export const hasPermission = (
  permissions: MaybePermissions,
  resource: PermissionResource,
  action: PermissionAction,
): boolean => (permissions?.[resource] as Stored | undefined)?.[action] === true

/**
 * Goes by the key alone, so a role named Manager passes the checks built on this even with an
 * empty permission set.
 */
const isManagement = (roleKey: BuiltInRoleKey) => roleKey === 'owner' || roleKey === 'manager'

export const canAccessAdminFeatures = (roleKey: BuiltInRoleKey, permissions: MaybePermissions) =>
  isManagement(roleKey) ||
  hasPermission(permissions, 'team', 'read') ||
  hasPermission(permissions, 'settings', 'read')

export const canAccessAllData = (roleKey: BuiltInRoleKey, permissions: MaybePermissions) =>
  isManagement(roleKey) ||
  (hasPermission(permissions, 'reports', 'read') && hasPermission(permissions, 'team', 'read'))

export const canAccessFullSettings = (roleKey: BuiltInRoleKey, permissions: MaybePermissions) =>
  isManagement(roleKey) || hasPermission(permissions, 'settings', 'read')

/** A cashier has to be able to mend the printer. */
export const canAccessHardwareSettings = () => true

/**
 * Whoever may end the day sees all tickets, so cashiers pass here without any right to team.
 */
export const canViewAllTickets = (roleKey: BuiltInRoleKey, permissions: MaybePermissions) =>
  canEndDay(roleKey) || hasPermission(permissions, 'team', 'read')

export const canEndDay = (roleKey: BuiltInRoleKey) => isManagement(roleKey) || roleKey === 'cashier'

export const canChargeCart = (permissions: MaybePermissions) =>
  hasPermission(permissions, 'pos', 'charge_cart')
export const canCompleteTicket = (permissions: MaybePermissions) =>
  hasPermission(permissions, 'pos', 'complete_ticket')
export const canDeleteTicketItems = (permissions: MaybePermissions) =>
  hasPermission(permissions, 'pos', 'delete')
export const canVoidTicket = (permissions: MaybePermissions) =>
  hasPermission(permissions, 'pos', 'void_ticket')
