/*
 * Words the mail for a one-time code and puts it in the local mailbox, with the code and link also
 * as separate fields.
 */
import { mailbox } from '../mailbox'

const TEMPLATES = {
  signup: { subject: 'Confirm Your Signup', action: 'Confirm your address' },
  magiclink: { subject: 'Your Magic Link', action: 'Sign in' },
  recovery: { subject: 'Reset Your Password', action: 'Reset your password' },
  email_change: { subject: 'Confirm Email Change', action: 'Confirm your new address' },
}

export type MailType = keyof typeof TEMPLATES

export function sendCodeMail(mail: { type: MailType; to: string; code: string; link: string }) {
  const { subject, action } = TEMPLATES[mail.type]
  // An ampersand between query parameters has to be escaped inside an HTML attribute; the text
  // part keeps the raw link.
  const href = mail.link.replaceAll('&', '&amp;')
  mailbox.send({
    to: mail.to,
    subject,
    text: `${action}: ${mail.link}\n\nOr enter the code ${mail.code}`,
    html: `<p><a href="${href}">${action}</a></p><p>Or enter the code <strong>${mail.code}</strong></p>`,
    code: mail.code,
    link: mail.link,
  })
}
