import { supabase } from '@/services/platform/supabase'
import { useTeamStore } from '@/store/useTeamStore'
import type { Json } from '@/types/database'
import type { JobRole, TeamMember } from '@/types/team'

import { covers, type Standing } from '@/services/domain/team-permissions/standing'
import { RefusedError } from '@/utils/errors'

// Every register is signed in as the owner, so the backend cannot check a member's rights: the services do.

export const ROLE_GONE = 'This permission set was deleted meanwhile. Choose another one.'

function requireRightsOf(...affected: Standing[]): void {
  const { getCurrentRole, currentTeamMember: member, isClockGateLocked } = useTeamStore.getState()
  const own = { role: getCurrentRole(), member }
  if (isClockGateLocked() || !affected.every((standing) => covers(own, standing))) {
    throw new RefusedError('This needs rights or a level that you do not have yourself.')
  }
}

const isOwnerAtWork = () => useTeamStore.getState().isOwner()

/** Throws when it was deleted. */
export async function fetchRole(id: string): Promise<JobRole> {
  const { data } = await supabase.from('job_roles').select('*').eq('id', id).maybeSingle().throwOnError()
  if (!data) throw new RefusedError(ROLE_GONE)
  return data
}

const findRole = async (id?: string | null) => (id ? fetchRole(id) : null)

interface MemberFields {
  job_role_id?: string | null
  permissions?: Json
  pin_code?: string
  email?: string | null
  is_active?: boolean
}

/** A new member gets no more rights than the operator has. */
export async function requireMayHire(fields: MemberFields): Promise<void> {
  if (!isOwnerAtWork()) requireRightsOf({ role: await findRole(fields.job_role_id), member: fields })
}

/** Fields that change a member's rights, or let somebody else sign in as the member: the PIN is mailed to `email`. */
const GUARDED = ['job_role_id', 'permissions', 'pin_code', 'email', 'is_active'] as const

/** Looks at the member's rights on the backend: they may have grown since the form was opened. */
export async function requireMayChange(id: string, changes: MemberFields): Promise<void> {
  if (isOwnerAtWork() || !GUARDED.some((field) => field in changes)) return
  const isOwn = id === useTeamStore.getState().currentTeamMember?.id
  if (isOwn && ('job_role_id' in changes || 'permissions' in changes)) {
    throw new RefusedError('You cannot change your own permission set.')
  }
  const read = supabase.from('team_members').select('*, job_role:job_roles(*)').eq('id', id)
  const member = (await read.maybeSingle().throwOnError()).data as TeamMember | null
  if (!member) return // It was deleted: the write says so.
  const role = 'job_role_id' in changes ? await findRole(changes.job_role_id) : member.job_role
  requireRightsOf({ role: member.job_role, member }, { role, member: { ...member, ...changes } })
}

/** Expects the role as it is, unless it is new, and as it will be. */
export function requireMayShape(...role: (Standing['role'] & { id?: string })[]): void {
  if (isOwnerAtWork()) return
  const ownId = useTeamStore.getState().getCurrentRole()?.id
  if (ownId && role.some(({ id }) => id === ownId))
    throw new RefusedError('You cannot change your own permission set.')
  requireRightsOf(...role.map((standing) => ({ role: standing })))
}
