import { FunctionsHttpError } from '@supabase/supabase-js'

import { requireConfirmedUserId } from '@/services/domain/shared/confirmed-user'
import { supabase } from '@/services/platform/supabase'
import { messageOf } from '@/utils/errors'

const GIVE_UP_MS = 30_000

export interface SentMail {
  success: true
  data: unknown
}

/** The client says the same of every refusal; the function's own words are in its answer. */
async function findRefusal(error: unknown): Promise<unknown> {
  if (!(error instanceof FunctionsHttpError)) return error
  const answer: { error?: unknown } | null = await (error.context as Response).json().catch(() => null)
  return answer?.error
}

async function send(name: string, fields: object, failure: string): Promise<SentMail> {
  const body = { ...fields, userId: await requireConfirmedUserId() }
  const { data, error } = await supabase.functions.invoke(name, { body, timeout: GIVE_UP_MS })
  if (error) throw new Error(messageOf(await findRefusal(error), failure), { cause: error })
  return { success: true, data }
}

/** `date` is written "YYYY-MM-DD"; without it the report is of the current business day. */
export const sendDailySalesReport = (emailAddress: string, date?: string) =>
  send('send-daily-report', { emailAddress, date }, 'Failed to send report')

const testHtml = (now: Date) =>
  `<div style="font-family: Arial, sans-serif; max-width: 600px; margin: 0 auto; padding: 20px;">
  <h1 style="color: #007AFF;">Test Email from Dunox</h1>
  <p>This is a test email to verify your email configuration is working correctly.</p>
  <p><strong>Sent at:</strong> ${now.toLocaleString()}</p>
</div>`

export function sendTestEmail(to: string) {
  const mail = {
    to,
    subject: 'Test Email from Dunox POS',
    html: testHtml(new Date()),
    text: 'This is a test email from your Dunox POS system.',
  }
  return send('send-email', mail, 'Failed to send test email')
}
