import { showAlert } from '@/services/platform/device/alert'

import { openSupportMail } from './support-mail'

export const DeleteAccountReasons = [
  { value: 'privacy', label: 'Privacy' },
  { value: 'dissatisfaction', label: 'Dissatisfaction' },
  { value: 'tooManyAds', label: 'Too many ads' },
  { value: 'competition', label: 'Competition' },
  { value: 'tooManyNotifications', label: 'Too many notifications' },
  { value: 'tooExpensive', label: 'Too expensive' },
  { value: 'other', label: 'Other' },
]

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
