/*
 * Turns a team member into row props, joining only the names present, so one name leaves no stray
 * space.
 */
import { Avatar } from '@/components/ui/Avatar'
import type { TeamMember } from '@/types/team'

export function memberLook({ preferred_name, last_name, job_role }: TeamMember) {
  const title = [preferred_name, last_name].filter(Boolean).join(' ')
  return { title, subtitle: job_role?.name || 'No role', leading: <Avatar name={title} icon="person" /> }
}
