import { showAlert } from '@/services/platform/device/alert'

import { openSupportMail } from './support-mail'

export const DeleteAccountReasons = [
  'privacy',
  'dissatisfaction',
  'tooManyAds',
  'competition',
  'tooManyNotifications',
  'tooExpensive',
  'other',
].map((value) => ({ value, label: `settings.deleteAccount.reasons.${value}` }))

/** The register cannot delete an account: support does, on its owner's mail. */
export async function requestAccountDeletion(account: { id: string; email?: string }, reason: string | null) {
  const body = [
    'Please delete my account permanently.',
    '',
    `Account: ${account.email ?? 'no e-mail address'} (${account.id})`,
    `Reason: ${reason ?? 'not given'}`,
  ].join('\r\n')
  if (!(await openSupportMail({ subject: 'Delete my account', body }))) return
  showAlert(
    'Send your request',
    'Your account is deleted on your request by e-mail. Send the message that has opened in your mail app; until then nothing is deleted.',
  )
}
