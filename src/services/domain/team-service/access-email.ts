import { appEvents } from '@/services/platform/events'
import { supabase } from '@/services/platform/supabase'
import type { TeamMember } from '@/types/team'
import { escapeHtml } from '@/utils/html'

const usage = 'Use this PIN to clock in/out and sign in to POS features allowed by your role.'

const toText = (name: string, role: string, pin: string) =>
  [`Welcome to the team, ${name}!`, `Role: ${role}`, `Personal access PIN: ${pin}`, usage].join('\n')

const toHtml = (name: string, role: string, pin: string) => `
<div style="max-width: 520px; margin: 0 auto; font-family: Arial, sans-serif">
  <h2>Welcome to the team, ${escapeHtml(name)}!</h2>
  <p>You’ve been added to the POS team.</p>
  <p><strong>Role:</strong> ${escapeHtml(role)}</p>
  <p><strong>Personal access PIN:</strong> ${escapeHtml(pin)}</p>
  <p>${usage}</p>
  <p style="font-size: 12px; color: #888888">If you didn’t expect this, please contact your manager.</p>
</div>`

/** Tells a member with an address the PIN. Never throws: whoever has hired the member is told when the mail fails. */
export async function sendTeamMemberAccessEmail(member: TeamMember): Promise<void> {
  if (!member.email) return
  const details = [
    member.preferred_name || 'there',
    member.job_role?.name || 'Team Member',
    member.pin_code,
  ] as const
  try {
    const { error } = await supabase.functions.invoke('send-email', {
      body: {
        to: member.email,
        subject: 'Your POS access details',
        html: toHtml(...details),
        text: toText(...details),
        userId: member.business_owner_id,
      },
    })
    if (error) throw error
  } catch (error) {
    console.error('[TeamService] Error sending team member access email:', error)
    appEvents.emit(
      'STAFF_NOTICE',
      `The PIN could not be mailed to ${member.email}. Please tell ${member.preferred_name || 'the member'} in person.`,
    )
  }
}
