export interface Mail {
  to: string
  subject: string
  html: string
  text: string
  /** The code and link in a mail about an account. */
  code?: string
  link?: string
  sentAt: string
}

const MOST_KEPT = 1000
const mails: Mail[] = []

/** Mails stay on this machine: `GET <mailUrl>?to=<address>` lists them, newest first. */
export const mailbox = {
  send(mail: Omit<Mail, 'sentAt'>) {
    mails.unshift({ ...mail, sentAt: new Date().toISOString() })
    mails.length = Math.min(mails.length, MOST_KEPT)
  },
  list: (to: string | null) => mails.filter((mail) => !to || mail.to.toLowerCase() === to.toLowerCase()),
}
