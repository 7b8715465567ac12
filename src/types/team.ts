import type { Database } from './database'

type Row<Table extends keyof Database['public']['Tables']> = Database['public']['Tables'][Table]['Row']

// Permissions are stored as JSON, and only type aliases count as JSON types, not interfaces.

export type PermissionActions = { create: boolean; read: boolean; update: boolean; delete: boolean }

export type PosPermissionActions = PermissionActions & {
  complete_ticket: boolean
  charge_cart: boolean
  void_ticket: boolean
}

/** Every action of every resource, and whether the operator may do it. */
export type PermissionSet = {
  pos: PosPermissionActions
  team: PermissionActions
  reports: PermissionActions
  inventory: PermissionActions
  customers: PermissionActions
  settings: PermissionActions
}

export type PermissionResource = keyof PermissionSet
export type PermissionAction<Resource extends PermissionResource = PermissionResource> =
  Resource extends PermissionResource ? keyof PermissionSet[Resource] : never

/** Exceptions from the role for one member. Without `override_mode` there are none. */
export type MemberPermissionOverrides = { override_mode?: 'member' } & {
  [Resource in PermissionResource]?: Partial<PermissionSet[Resource]>
}

export type BuiltInRoleKey = 'owner' | 'manager' | 'cashier' | 'staff' | 'custom'

export interface BuiltInRoleTemplate {
  key: Exclude<BuiltInRoleKey, 'custom'>
  name: string
  description: string
  /** Higher has more authority. */
  level: number
  permissions: PermissionSet
}

/** Stored `permissions` may lack newer fields. Read them through `normalizePermissions`. */
export type JobRole = Row<'job_roles'>

/** `permissions` holds `MemberPermissionOverrides`. A member without `location_id` works at every location. */
export type TeamMember = Omit<Row<'team_members'>, 'location'> & {
  /** A label. Missing in the device's copy of the staff list. */
  location?: string | null
  job_role?: JobRole | null
}

/** A member's time at a register, from clock-in to clock-out. */
export interface ClockSession {
  id: string
  /** Null when the member was deleted since. */
  team_member_id: string | null
  clock_in_time: string
  clock_out_time: string | null
  /** Set at clock-out. */
  total_hours: number | null
  location_id: string | null
  notes: string | null
  is_active: boolean
  created_at?: string
  updated_at?: string
  /** With the role, so that a restored session can make this member the operator. */
  team_member?: TeamMember | null
}

/** As it is stored. SQLite has 1 for true. */
export type StoredClockSession = Omit<ClockSession, 'is_active'> & {
  is_active?: boolean | number | null
  /** True when a clock-out ended it. The member is then at work nowhere. */
  ends_work?: boolean | number | null
}

/** A scheduled shift. */
export type Shift = Omit<Row<'pos_shifts'>, 'user_id'> & { user_id?: string; business_owner_id?: string }

/** The shift to which payments during a clock session belong. */
export interface ShiftLog {
  id: string
  shift_id: string | null
  team_member_id: string | null
  clock_session_id: string | null
  location_id: string | null
  clock_in_time: string
  clock_out_time: string | null
  scheduled_start: string | null
  scheduled_end: string | null
  actual_hours: number | null
  status: string
  notes: string | null
  created_at?: string
  updated_at?: string
  shift_name?: string | null
  shift_color?: string | null
  /** Only for an open shift, and only from the backend. */
  hours_worked?: number
}

/** "restoring" while this register finds out which clock session it has. */
export type TeamSessionReadiness = 'restoring' | 'ready'

export interface ClockGateDecision {
  /** Somebody other than the owner works here. */
  hasTeamMembers: boolean
  requiresClockIn: boolean
  activeNonOwnerTeamMemberCount: number
  /** Including the owner's own member. */
  totalActiveTeamMemberCount: number
}

export interface TeamClockGateStatus extends ClockGateDecision {
  activeSession: ClockSession | null
}
