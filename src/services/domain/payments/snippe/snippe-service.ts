import { supabase } from '@/services/platform/supabase'

import { dataOf, fetchSnippeJson, MAX_IDEMPOTENCY_KEY } from './snippe-request'
import { readSnippeSettings, type SnippeSettings } from './snippe-settings'

interface SnippeRequest {
  amount: number
  /** Which use of the gateway pays: "checkout" for a sale. */
  context: string
  customer?: Record<string, unknown>
  metadata?: Record<string, unknown>
  /** The same for every try of one payment, so that the customer is asked once. */
  idempotencyKey?: string
}

export interface SnippeMobileRequest extends SnippeRequest {
  phoneNumber: string
  customer: Record<string, unknown>
}

export interface SnippeSessionRequest extends SnippeRequest {
  description?: string
}

const toText = (value: unknown): string => (value === undefined || value === null ? '' : String(value))
const statusOf = (data: Record<string, unknown>): string => toText(data.status) || 'pending'

/** The gateway takes whole shillings. */
const toShillings = (amount: number): number => Math.round(Number(amount)) || 0

/** A customer's number may have its 0, or the country's code once more, behind the code: "+255 0754 …". */
export const normalizeTzPhone = (phone: string): string =>
  phone.replace(/\D/g, '').replace(/^(255)*(255|0)/, '255')

export function normalizeIdempotencyKey(key = ''): string {
  const { length } = key.trim()
  if (length > MAX_IDEMPOTENCY_KEY) {
    throw new Error(
      `Snippe idempotency key is too long (${length}). Maximum allowed is ${MAX_IDEMPOTENCY_KEY}.`,
    )
  }
  return key.trim()
}

async function usableSettings(context: string): Promise<SnippeSettings> {
  const settings = await readSnippeSettings(context)
  if (!settings.apiKey) throw new Error('Snippe API key is not configured.')
  // A request header cannot carry such a key, and some platforms quote the whole key in their error.
  if (/[^\x20-\x7e]/.test(settings.apiKey)) throw new Error('Snippe API key is not valid.')
  if (!settings.baseUrl) throw new Error('Snippe API address is not configured.')
  return settings
}

const authorization = ({ apiKey }: SnippeSettings) => ({
  Authorization: `Bearer ${apiKey}`,
  'X-API-Key': apiKey,
})

async function post(settings: SnippeSettings, path: string, body: object, idempotencyKey: string) {
  const headers = {
    ...authorization(settings),
    'Content-Type': 'application/json',
    ...(idempotencyKey && { 'Idempotency-Key': idempotencyKey }),
  }
  const request = { method: 'POST', headers, body: JSON.stringify(body) }
  return dataOf(await fetchSnippeJson(settings.baseUrl + path, request))
}

/** Asks the customer's phone for the money. */
export async function createSnippeMobilePayment(
  request: SnippeMobileRequest,
): Promise<{ reference: string; status: string }> {
  const settings = await usableSettings(request.context)
  const body = {
    payment_type: 'mobile',
    details: { amount: toShillings(request.amount), currency: 'TZS' },
    phone_number: normalizeTzPhone(request.phoneNumber),
    customer: request.customer,
    metadata: request.metadata ?? {},
    webhook_url: settings.webhookUrl || undefined,
  }
  const key = normalizeIdempotencyKey(request.idempotencyKey)
  const data = await post(settings, '/v1/payments', body, key)
  if (!data.reference) throw new Error('Snippe mobile payment response is missing reference')
  return { reference: String(data.reference), status: statusOf(data) }
}

/** Opens a checkout page of the gateway for one payment. */
export async function createSnippeSession(
  request: SnippeSessionRequest,
): Promise<{ reference: string; checkoutUrl: string; status: string }> {
  const settings = await usableSettings(request.context)
  const body = {
    amount: toShillings(request.amount),
    currency: 'TZS',
    allowed_methods: settings.allowedMethods,
    description: request.description || 'Zolva POS payment',
    metadata: request.metadata ?? {},
    customer: request.customer,
    webhook_url: settings.webhookUrl || undefined,
    redirect_url: settings.redirectUrl || undefined,
  }
  const key = normalizeIdempotencyKey(request.idempotencyKey)
  const data = await post(settings, '/api/v1/sessions', body, key)
  if (!data.reference || !data.checkout_url) {
    throw new Error('Snippe session response is missing required fields')
  }
  return {
    reference: String(data.reference),
    checkoutUrl: String(data.checkout_url),
    status: statusOf(data),
  }
}

async function fetchStatus(path: string, reference: string, context: string): Promise<string> {
  const settings = await usableSettings(context)
  const url = `${settings.baseUrl}${path}/${encodeURIComponent(reference)}`
  return statusOf(dataOf(await fetchSnippeJson(url, { headers: authorization(settings) }))).toLowerCase()
}

/** In lower case; "completed" is paid. */
export const fetchSnippePaymentStatus = (reference: string, context: string): Promise<string> =>
  fetchStatus('/v1/payments', reference, context)

export const fetchSnippeSessionStatus = (reference: string, context = 'checkout'): Promise<string> =>
  fetchStatus('/api/v1/sessions', reference, context)

/** Whether mobile money can be asked for, and what an operator still has to enter. */
export async function getSnippeConfigHealth(context = 'checkout') {
  const { apiKey, webhookUrl } = await readSnippeSettings(context)
  const missing: ('api_key' | 'webhook_url')[] = []
  if (!apiKey) missing.push('api_key')
  if (!webhookUrl) missing.push('webhook_url')
  return { available: missing.length === 0, missing }
}

export async function isTanzaniaUser(userId: string): Promise<boolean> {
  const { data, error } = await supabase.from('profiles').select('country_id').eq('id', userId).maybeSingle()
  if (error) console.warn('[snippe-service] Failed to load profile country:', error.message)
  return data?.country_id === 'TZ'
}
