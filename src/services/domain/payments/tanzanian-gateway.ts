import { settings } from '@/constants/settings'
import { backendNow } from '@/services/platform/backend-clock'

import { postToGateway } from './gateway-fetch'
import { assertPaymentPolicy } from './payment-policy'
import { generateHash, generateUniqueReference, type PaymentProvider } from './payment-record'

const NETWORKS = [
  { name: 'Mpesa', id: 1, prefixes: ['074', '075', '076'] },
  { name: 'TigoPesa', id: 2, prefixes: ['065', '067', '071'] },
  { name: 'Halotel', id: 3, prefixes: ['061', '062'] },
  { name: 'AirtelMoney', id: 4, prefixes: ['068', '069', '078'] },
  { name: 'TTCL', id: 5, prefixes: ['073'] },
]

/** The network of a Tanzanian number, as it is dialled within the country. */
export function getMobilePaymentProvider(phoneNumber?: string | null): PaymentProvider | undefined {
  const network = NETWORKS.find(({ prefixes }) => prefixes.includes(phoneNumber?.slice(0, 3) ?? ''))
  return network && { name: network.name, id: network.id }
}

export interface PhoneRequest {
  api_source: string
  /** The network's name. */
  api_to: string
  amount: number
  product: string
  /** The one that is stored with the payment. */
  callback: string
  user: string
  mobileNo: string
  reference?: string
  callbackstatus?: string
}

export interface PhoneRequestAnswer {
  order_id?: string | number
  response_code?: string | number
  response_desc?: string
  source?: string
}

function addressOf(setting: string): string {
  if (!setting) throw new Error('The payment gateway is not set up')
  return setting
}

export const assertTanzanianGatewaySetUp = (): void => void addressOf(settings.tanzanianGatewayUrl)

/** Asks the customer's phone for the payment. */
export async function initiatePayment(request: PhoneRequest): Promise<PhoneRequestAnswer> {
  await assertPaymentPolicy('sale.card.online', request.amount)
  const { ok, status, text } = await postToGateway(addressOf(settings.tanzanianGatewayUrl), {
    ...request,
    callbackstatus: request.callbackstatus || 'Success',
    hash: generateHash(request.user, backendNow()),
    reference: request.reference || generateUniqueReference(),
  })
  if (!ok) throw new Error(`Payment request failed with status ${status}`)
  return JSON.parse(text) as PhoneRequestAnswer
}

export async function reconcilePayment(reference: string, user: string): Promise<unknown> {
  const { ok, status, text } = await postToGateway(`${addressOf(settings.paymentApiBaseUrl)}/reconcile`, {
    reference,
    user,
    hash: generateHash(user, backendNow()),
  })
  if (!ok) throw new Error(`Reconciliation failed with status ${status}`)
  return JSON.parse(text)
}
