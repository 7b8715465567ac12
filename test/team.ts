import { randomUUID } from 'node:crypto'

import type { ClockSession, JobRole, TeamMember } from '@/types/team'

const times = { created_at: '2025-03-01T08:00:00.000Z', updated_at: '2025-03-01T08:00:00.000Z' }
const ownerId = randomUUID()

export const aRole = (over: Partial<JobRole> = {}): JobRole => ({
  id: randomUUID(),
  business_owner_id: ownerId,
  is_system: false,
  name: 'Cashier',
  description: null,
  permissions: {},
  level: 50,
  ...times,
  ...over,
})

export const aMember = (over: Partial<TeamMember> = {}): TeamMember => ({
  id: randomUUID(),
  business_owner_id: ownerId,
  user_id: null,
  preferred_name: 'Ada',
  last_name: null,
  mobile_number: null,
  email: null,
  job_role_id: null,
  department_id: null,
  location_id: null,
  pin_code: '1234',
  permissions: {},
  is_active: true,
  ...times,
  ...over,
})

/** The business owner as a member of the staff. */
export const theOwner = (over: Partial<TeamMember> = {}) =>
  aMember({ preferred_name: 'Olive', user_id: ownerId, ...over })

export const aSession = (over: Partial<ClockSession> = {}): ClockSession => ({
  id: randomUUID(),
  team_member_id: randomUUID(),
  clock_in_time: times.created_at,
  clock_out_time: null,
  total_hours: null,
  location_id: null,
  notes: null,
  is_active: true,
  ...over,
})
