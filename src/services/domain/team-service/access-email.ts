/*
 * Mails a new PIN to a member and reports the outcome to the operator. The same three details fill
 * a plain and an HTML version of the mail. Success ends in a notice, failure in an alert that
 * shows the PIN only if the same operator is still at work.
 */
import { showAlert } from '@/services/platform/device/alert'
import { appEvents } from '@/services/platform/events'
import { supabase } from '@/services/platform/supabase'
import { useTeamStore } from '@/store/useTeamStore'
import type { TeamMember } from '@/types/team'
import { escapeHtml } from '@/utils/html'

const usage = 'Use this PIN to clock in/out and sign in to POS features allowed by your role.'

const toText = (name: string, role: string, pin: string) =>
  [`Welcome to the team, ${name}!`, `Role: ${role}`, `Personal access PIN: ${pin}`, usage].join('\n')

/**
 * Name, role and PIN are escaped because they are put into markup; the plain version needs none of
 * that.
 */
const toHtml = (name: string, role: string, pin: string) => `
<div style="max-width: 520px; margin: 0 auto; font-family: Arial, sans-serif">
  <h2>Welcome to the team, ${escapeHtml(name)}!</h2>
  <p>You’ve been added to the POS team.</p>
  <p><strong>Role:</strong> ${escapeHtml(role)}</p>
  <p><strong>Personal access PIN:</strong> ${escapeHtml(pin)}</p>
  <p>${usage}</p>
  <p style="font-size: 12px; color: #888888">If you didn’t expect this, please contact your manager.</p>
</div>`

const findOperatorId = () => useTeamStore.getState().currentTeamMember?.id

/** Mails the member their PIN, if they have an address, and tells the operator whether that worked. Never throws. */
export async function sendTeamMemberAccessEmail(member: TeamMember): Promise<void> {
  if (!member.email) return
  const name = member.preferred_name || 'the member'
  // Remembered before the wait for the mail, as the operator may have changed by the time it
  // fails.
  const hirerId = findOperatorId()
  // The order must match the parameters of toHtml and toText. Without a preferred name the
  // greeting reads "Welcome to the team, there!".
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
    // invoke returns a failure instead of throwing it, so it is thrown here to reach the alert
    // below.
    if (error) throw error
    appEvents.emit('STAFF_NOTICE', `The personal access PIN of ${name} has been sent to ${member.email}.`)
  } catch (error) {
    console.error('[TeamService] Error sending team member access email:', error)
    // An alert, not a toast: it stays until the PIN is written down. Another operator must not see the PIN.
    const isHirerHere = findOperatorId() === hirerId
    showAlert(
      'PIN not sent',
      `The PIN could not be mailed to ${member.email}. Please tell ${name} in person: ${isHirerHere ? member.pin_code : 'it stands under Team.'}`,
    )
  }
}
