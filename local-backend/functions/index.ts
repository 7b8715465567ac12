/*
 * Serves the project's functions inside the local backend by handing each request to the handler
 * registered for its path. The handlers are created once with the service and share one `env`,
 * which points them at this backend's address and keys.
 */
import { createHandler as createPaymentCallback } from '../../supabase/functions/payment-callback/handler'
import { createHandler as createSendDailyReport } from '../../supabase/functions/send-daily-report/handler'
import { createHandler as createSendEmail } from '../../supabase/functions/send-email/handler'
import { mailbox } from '../mailbox'
import { json, type Context, type Service } from '../service'
import { anonKey, serviceRoleKey } from '../tokens'

/** Runs the same functions as the hosted project. Their mails go to the local mailbox. */
export function createFunctionsService({ url }: Context): Service {
  const env = {
    supabaseUrl: url,
    anonKey,
    serviceRoleKey,
    sendMail: async (mail: Parameters<typeof mailbox.send>[0]) => mailbox.send(mail),
  }
  const handlers = new Map([
    ['/payment-callback', createPaymentCallback(env)],
    ['/send-daily-report', createSendDailyReport(env)],
    ['/send-email', createSendEmail(env)],
  ])
  // The path must match a key exactly. For an unknown one the lookup gives undefined, and the 404
  // takes its place.
  return async ({ request, path }) =>
    handlers.get(path)?.(request) ?? json({ error: `There is no function at ${path}` }, 404)
}
