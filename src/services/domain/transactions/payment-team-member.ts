/*
 * Finds the team member behind a payment in two steps: first the member's id, from the payment or
 * else from its shift, then the name and role for that id. Online both steps ask the backend,
 * offline the device's copies. The look-ups work on lists of ids, and those for a single payment
 * or member pass a list of one.
 */
import { amongIds } from '@/services/domain/shared/scope'
import { teamService } from '@/services/domain/team-service'
import { executeSelectQuery } from '@/services/platform/database/engine'
import { supabase } from '@/services/platform/supabase'
import type { TeamMemberSummary } from '@/types/transaction'
import { distinct } from '@/utils/distinct'

// Who took a payment. No look-up here fails: what cannot be read is nobody.

const tag = '[payment-team-member]'

interface Attributed {
  team_member_id?: string | null
  shift_log_id?: string | null
}

async function listShiftLogs(ids: string[], isOnline: boolean) {
  // With no ids there is nothing to ask, so a page whose payments all name their member costs no
  // read of shifts.
  if (ids.length === 0) return []
  if (!isOnline) {
    const { where, values } = amongIds('id', ids)
    const sql = `SELECT id, team_member_id FROM offline_shift_logs WHERE ${where}`
    return executeSelectQuery<{ id: string; team_member_id: string | null }>(sql, values)
  }
  const { data, error } = await supabase.from('shift_logs').select('id, team_member_id').in('id', ids)
  // The client returns this error instead of throwing it, and data is then null. The shifts count
  // as unknown and the payments stay without a member.
  if (error) console.warn(`${tag} Failed to resolve shift log team members`, error)
  return data ?? []
}

async function listMemberCopies(ids: string[]): Promise<TeamMemberSummary[]> {
  const { where, values } = amongIds('member.id', ids)
  const rows = await executeSelectQuery<TeamMemberSummary & Record<'roleId' | 'roleName', string | null>>(
    `SELECT member.id, preferred_name, last_name, role.id AS roleId, role.name AS roleName
     FROM offline_team_members member LEFT JOIN offline_job_roles role ON role.id = member.job_role_id
     WHERE ${where}`,
    values,
  )
  // The join yields flat columns. They are folded into the nested job_role that the backend's
  // answer has, or null when the member's role has no copy here.
  return rows.map(({ roleId, roleName, ...member }) => ({
    ...member,
    job_role: roleId ? { id: roleId, name: roleName } : null,
  }))
}

/** The team service also finds a member whom only this device has. */
async function askTeamService(id: string): Promise<TeamMemberSummary[]> {
  try {
    const member = await teamService.getTeamMemberById(id)
    if (!member) return []
    const { preferred_name, last_name = null, job_role: role } = member
    return [{ id, preferred_name, last_name, job_role: role ? { id: role.id, name: role.name } : null }]
  } catch (error) {
    // Caught for each id, because one rejection would otherwise fail the Promise.all in
    // listMembers and lose the other members.
    console.warn(`${tag} Failed to resolve team member online`, id, error)
    return []
  }
}

async function listMembers(ids: string[], isOnline: boolean): Promise<TeamMemberSummary[]> {
  if (ids.length === 0) return []
  if (!isOnline) return listMemberCopies(ids)
  const { data, error } = await supabase
    .from('team_members')
    .select('id, preferred_name, last_name, job_role:job_roles(id, name)')
    .in('id', ids)
  if (error) console.warn(`${tag} Batch team member lookup failed`, error)
  const found = data ?? []
  // After a failed batch, found is empty and every id is asked for singly. After a good one, only
  // the ids that it lacked are.
  const missed = ids.filter((id) => !found.some((member) => member.id === id))
  return [...found, ...(await Promise.all(missed.map(askTeamService))).flat()]
}

/** One for each payment: the member that it names, else the one of its shift. */
async function listMemberIds(payments: readonly Attributed[], isOnline: boolean) {
  // An empty id counts as unnamed, both here and in the || below, so such a payment still gets its
  // shift's member.
  const unnamed = payments.filter((payment) => !payment.team_member_id)
  const logs = await listShiftLogs(distinct(unnamed.map((payment) => payment.shift_log_id)), isOnline)
  const memberOfShift = (id?: string | null) => logs.find((log) => log.id === id)?.team_member_id
  // Keeps the order and length of the payments, with null for nobody, since
  // enrichPaymentsWithTeamMembers pairs the two by index.
  return payments.map((payment) => payment.team_member_id || memberOfShift(payment.shift_log_id) || null)
}

export const resolveTeamMemberIdFromPayment = async (payment: Attributed, isOnline: boolean) =>
  (await listMemberIds([payment], isOnline))[0] ?? null

export const fetchTeamMemberSummary = async (id: string, isOnline: boolean) =>
  (await listMembers([id], isOnline))[0] ?? null

export async function resolvePaymentTeamMember(payment: Attributed, isOnline: boolean) {
  const id = await resolveTeamMemberIdFromPayment(payment, isOnline)
  return id ? fetchTeamMemberSummary(id, isOnline) : null
}

/** Two reads for a whole page. */
export async function enrichPaymentsWithTeamMembers<Payment extends Attributed>(
  payments: readonly Payment[],
  isOnline: boolean,
): Promise<(Payment & { teamMember: TeamMemberSummary | null })[]> {
  const ids = await listMemberIds(payments, isOnline)
  // Payments of one member share a single look-up. A null id matches no member, so its payment
  // gets a null teamMember.
  const members = await listMembers(distinct(ids), isOnline)
  return payments.map((payment, index) => ({
    ...payment,
    teamMember: members.find(({ id }) => id === ids[index]) ?? null,
  }))
}
