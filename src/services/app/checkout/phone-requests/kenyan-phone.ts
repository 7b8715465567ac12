import { mayBeCarriedOut } from '@/services/domain/payments/gateway-fetch'
import { mobileMoneyGatewayService } from '@/services/domain/payments/kenya/gateway-service'
import { reasonOf } from '@/utils/errors'
import { pause } from '@/utils/time'

import type { Till, WaitingSheet } from './paid-request'
import {
  inWholeUnits,
  prepareRequest,
  reviewEarlierRequests,
  waitForPayment,
  withSheet,
} from './pay-by-phone'
import { readStatus } from './request-status'
import { findSaleId } from './sale-id'
import {
  forgetPhoneRequest,
  type KenyanPhoneRequest,
  type PhoneSale,
  savePhoneRequest,
  type TraceableRequest,
  updatePhoneRequest,
} from './stored-requests'

async function send(request: KenyanPhoneRequest): Promise<KenyanPhoneRequest> {
  const { provider, reference, sale } = request
  savePhoneRequest(request)
  const { success, data, error, statusCode } = await (provider === 'airtel'
    ? mobileMoneyGatewayService.initiateAirtelCollection(sale.phone, sale.amount, reference)
    : mobileMoneyGatewayService.initiateMpesaCollection(sale.phone, sale.amount, reference))
  if (!success) {
    // Only when the gateway itself refused is it certain that the phone was not asked.
    if (statusCode && !mayBeCarriedOut(statusCode)) forgetPhoneRequest(request)
    throw new Error(reasonOf(error, 'Payment initiation failed'))
  }
  updatePhoneRequest(request, { response: data })
  return { ...request, response: data }
}

/**
 * Asks a Kenyan phone for the money, or waits for an earlier request that it can still answer, and records the sale
 * when it is paid. Throws what the cashier is to read. What may be paid later is followed in the background.
 */
export async function payByKenyanPhone(
  exactSale: PhoneSale,
  provider: string,
  till: Till,
  sheet: WaitingSheet,
  wait = pause,
): Promise<void> {
  if (provider !== 'airtel' && provider !== 'mpesa') throw new Error('Invalid payment provider')
  const sale = inWholeUnits(exactSale)
  const saleId = findSaleId(sale.cartItems)
  const { paid, standing } = await reviewEarlierRequests(sale, saleId, sheet)
  const earlier = paid ?? standing
  // A status check that fails is repeated.
  const patience = {
    wait,
    read: (request: TraceableRequest) => readStatus(request).catch(() => 'open' as const),
  }
  if (earlier) return waitForPayment(earlier, till, sheet, patience)

  const prepared = await prepareRequest(sale, saleId)
  // The sale may be paid in another way by now.
  if (!sheet.isShown()) return
  const reference = `${provider.toUpperCase()}-${Date.now()}-${Math.floor(Math.random() * 10_000)}`
  const request: KenyanPhoneRequest = { ...prepared, gateway: 'kenya', key: reference, reference, provider }
  await withSheet(request, sheet, async () => waitForPayment(await send(request), till, sheet, patience))
}
