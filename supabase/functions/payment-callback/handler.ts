import type { FunctionEnvironment } from '../_shared/environment.ts'
import { answering } from '../_shared/http.ts'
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
  hash: string | null
  amount: number
}

const isGiven = (value: unknown) => value !== undefined && value !== null && value !== ''
const textOf = (value: unknown) => (isGiven(value) ? String(value) : null)

/** Sales without a gateway hold these in place of a digest: repeating them proves nothing. */
const NO_HASH = ['', 'N/A']

/** The payment that the call is about: the only one of its reference, with the same digest and amount. */
async function findPayment(env: FunctionEnvironment, { reference, hash, amount }: Callback) {
  if (!isGiven(reference) || typeof hash !== 'string' || NO_HASH.includes(hash)) return null
  const wanted = encodeURIComponent(String(reference))
  const found = await callRest<Payment[]>(
    env,
    env.serviceRoleKey,
    'GET',
    `payments?select=id,user_id,hash,amount&reference=eq.${wanted}&limit=2`,
  )
  const [payment] = found
  if (!payment || found.length > 1 || payment.hash !== hash) return null
  return isGiven(amount) && Number(amount) !== Number(payment.amount) ? null : payment
}

/** Only a payment that still waits takes the gateway's word. */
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

async function readPayload(request: Request): Promise<unknown> {
  const text = await request.text()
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
    const payment = await findPayment(env, callback)
    await callRest(env, env.serviceRoleKey, 'POST', 'payment_callbacks', {
      user_id: payment?.user_id ?? null,
      payment_id: payment?.id ?? null,
      reference: textOf(callback.reference),
      order_id: textOf(callback.order_id),
      response_code: textOf(callback.response_code),
      response_desc: textOf(callback.response_desc),
      source: textOf(callback.source),
      payload,
    })
    if (payment) await settle(env, payment, callback)
    return { received: true }
  })
