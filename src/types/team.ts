import type { Database } from './database'

type Row<Table extends keyof Database['public']['Tables']> = Database['public']['Tables'][Table]['Row']

// Type aliases, not interfaces: only those count as JSON, which is how permissions are stored.

export type PermissionActions = { create: boolean; read: boolean; update: boolean; delete: boolean }

export type PosPermissionActions = PermissionActions & {
  complete_ticket: boolean
  charge_cart: boolean
  void_ticket: boolean
}

/** What an operator may do: every action of every resource, named. */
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

/** What one member may do beside or against the role. Without the mode there are no overrides. */
export type MemberPermissionOverrides = { override_mode?: 'member' } & {
  [Resource in PermissionResource]?: Partial<PermissionSet[Resource]>
}

export type BuiltInRoleKey = 'owner' | 'manager' | 'cashier' | 'staff' | 'custom'

export interface BuiltInRoleTemplate {
  key: Exclude<BuiltInRoleKey, 'custom'>
  name: string
  description: string
  /** Rank of authority, higher is more. */
  level: number
  permissions: PermissionSet
}

/** `permissions` may be older than `PermissionSet`: read it through `normalizePermissions`. */
export type JobRole = Row<'job_roles'>

/** `permissions` holds `MemberPermissionOverrides`. A member without `location_id` works at every location. */
export type TeamMember = Omit<Row<'team_members'>, 'location'> & {
  /** A label; the device's copy of the staff list has none. */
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
  /** Joined whole, role included: a restored session makes this member the operator. */
  team_member?: TeamMember | null
}

/** As a table holds it: SQLite keeps true as 1. */
export type StoredClockSession = Omit<ClockSession, 'is_active'> & {
  is_active?: boolean | number | null
  /** Ended by a clock-out, after which the member is at work nowhere. */
  ends_work?: boolean | number | null
}

/** A scheduled shift. */
export type Shift = Omit<Row<'pos_shifts'>, 'user_id'> & { user_id?: string; business_owner_id?: string }

/** What payments taken during a clock session point to. */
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
  /** Only the backend's answer for an open one has it. */
  hours_worked?: number
}

/** "restoring" while this register looks up which clock session it still has. */
export type TeamSessionReadiness = 'restoring' | 'ready'

export interface ClockGateDecision {
  /** Somebody other than the owner works here. */
  hasTeamMembers: boolean
  requiresClockIn: boolean
  activeNonOwnerTeamMemberCount: number
  /** The owner's own member included. */
  totalActiveTeamMemberCount: number
}

export interface TeamClockGateStatus extends ClockGateDecision {
  activeSession: ClockSession | null
}
