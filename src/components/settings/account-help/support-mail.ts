import { settings } from '@/constants/settings'
import { showAlert } from '@/services/platform/device/alert'
import { openAddress } from '@/services/platform/device/links'

/** Opens the mail app with a new message to support. False, after saying why, when that is not possible. */
export async function openSupportMail(draft?: { subject: string; body: string }): Promise<boolean> {
  const { supportEmail } = settings
  if (!supportEmail) {
    showAlert('Support unavailable', 'No support address is set up for this register.')
    return false
  }
  const fields = draft
    ? `?subject=${encodeURIComponent(draft.subject)}&body=${encodeURIComponent(draft.body)}`
    : ''
  try {
    await openAddress(`mailto:${supportEmail}${fields}`)
    return true
  } catch (error) {
    console.warn('[Support] The mail app did not open:', error)
    showAlert('No mail app', `No mail app could be opened. Please write to ${supportEmail}.`)
    return false
  }
}
