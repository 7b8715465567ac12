import type { FunctionEnvironment } from '../_shared/environment.ts'
import { answering, readText } from '../_shared/http.ts'
import { callRest } from '../_shared/project.ts'

interface Callback {
  reference?: unknown
  order_id?: unknown
  response_code?: unknown
  response_desc?: unknown
  source?: unknown
  hash?: unknown
  amount?: unknown
}

interface Payment {
  id: number
  user_id: string
  reference: string
  hash: string | null
  amount: number
}

const isThere = (value: unknown) => value !== undefined && value !== null && value !== ''
function textOf(value: unknown): string | null {
  if (!isThere(value)) return null
  return typeof value === 'object' ? JSON.stringify(value) : String(value)
}

const MOST_BYTES = 64 * 1024

/**
 * Only the token proves that the gateway is calling. A reference can be guessed, and the digest is the same for every
 * shop on one day.
 */
async function findPayment(env: FunctionEnvironment, token: string | null): Promise<Payment | null> {
  if (!token || !/^[\w-]+$/.test(token)) return null
  const path = 'rpc/find_payment_by_callback_token'
  const [payment] = await callRest<Payment[]>(env, env.serviceRoleKey, 'POST', path, { p_token: token })
  return payment ?? null
}

const isAbout = (payment: Payment, { reference, hash, amount }: Callback) =>
  textOf(reference) === payment.reference &&
  hash === payment.hash &&
  (!isThere(amount) || Number(amount) === Number(payment.amount))

/** The gateway's result only counts for a payment that still waits. */
async function settle(env: FunctionEnvironment, { id }: Payment, callback: Callback) {
  const code = textOf(callback.response_code)
  if (code === null) return
  const isPaid = code === '0' || code === '00'
  await callRest(env, env.serviceRoleKey, 'PATCH', `payments?id=eq.${id}&payment_status=ilike.pending`, {
    payment_status: isPaid ? 'completed' : 'failed',
    callback_status: isPaid ? 'Success' : 'Failed',
    response_order_id: textOf(callback.order_id),
    response_code: /^-?\d{1,9}$/.test(code) ? Number(code) : null,
    response_desc: textOf(callback.response_desc),
    response_source: textOf(callback.source),
  })
}

const log = (env: FunctionEnvironment, payment: Payment, callback: Callback, payload: unknown) =>
  callRest(env, env.serviceRoleKey, 'POST', 'payment_callbacks', {
    user_id: payment.user_id,
    payment_id: payment.id,
    reference: textOf(callback.reference),
    order_id: textOf(callback.order_id),
    response_code: textOf(callback.response_code),
    response_desc: textOf(callback.response_desc),
    source: textOf(callback.source),
    payload,
  })

async function readPayload(request: Request): Promise<unknown> {
  const text = await readText(request, MOST_BYTES)
  try {
    return JSON.parse(text) as unknown
  } catch {
    return text
  }
}

export const createHandler = (env: FunctionEnvironment) =>
  answering(async (request) => {
    const payload = await readPayload(request)
    const callback = Object(payload) as Callback
    const payment = await findPayment(env, new URL(request.url).searchParams.get('token'))
    // The answer is always the same, so that nobody can try out tokens.
    if (!payment) return { received: true }
    // The payment comes first. It must not wait because the call cannot be stored.
    try {
      if (isAbout(payment, callback)) await settle(env, payment, callback)
    } finally {
      await log(env, payment, callback, payload)
    }
    return { received: true }
  })
