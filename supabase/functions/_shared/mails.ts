import type { FunctionEnvironment, Mail } from './environment.ts'
import { Refusal } from './http.ts'
import { callRest } from './project.ts'

const MAILS_AN_HOUR = 60

/** Returns the signed-in caller's token. The caller must be the account in the request. */
export async function checkCaller(
  { supabaseUrl, anonKey }: FunctionEnvironment,
  request: Request,
  userId: unknown,
): Promise<{ id: string; token: string }> {
  const token = request.headers.get('authorization')?.replace(/^bearer /i, '') ?? ''
  const response = await fetch(`${supabaseUrl}/auth/v1/user`, {
    headers: { apikey: anonKey, authorization: `Bearer ${token}` },
  })
  if (response.status >= 500) throw new Error(`The sign-in service answered ${response.status}`)
  if (!response.ok) throw new Refusal(401, 'Authentication required')
  const { id } = (await response.json()) as { id: string }
  if (id !== userId) throw new Refusal(403, 'Mails can only be sent for your own account')
  return { id, token }
}

/** Only one address. Several in one text would count as one mail. */
export function readAddress(value: unknown): string {
  if (typeof value !== 'string' || !/^[^\s@,;]+@[^\s@,;]+\.[^\s@,;]+$/.test(value)) {
    throw new Refusal(400, 'Please enter a valid email address')
  }
  return value
}

export async function sendWithinLimit(env: FunctionEnvironment, userId: string, mail: Mail): Promise<void> {
  const asOperator = <T>(method: 'GET' | 'POST' | 'DELETE', path: string, body?: object) =>
    callRest<T>(env, env.serviceRoleKey, method, path, body)
  // This is stored first, so that mails sent at the same time count each other.
  const [noted] = await asOperator<{ id: string }[]>('POST', 'email_log', {
    user_id: userId,
    recipient: mail.to,
  })
  const since = new Date(Date.now() - 3_600_000).toISOString()
  const recent = await asOperator<object[]>(
    'GET',
    `email_log?select=id&user_id=eq.${userId}&created_at=gt.${since}&limit=${MAILS_AN_HOUR + 1}`,
  )
  if (recent.length > MAILS_AN_HOUR) {
    await asOperator('DELETE', `email_log?id=eq.${noted?.id}`)
    throw new Refusal(429, 'Too many emails were sent. Please try again in an hour.')
  }
  await env.sendMail(mail)
}
