import { mayBeCarriedOut } from '@/services/domain/payments/gateway-fetch'
import { mobileMoneyGatewayService } from '@/services/domain/payments/kenya/gateway-service'
import { reasonOf } from '@/utils/errors'
import { pause } from '@/utils/time'

import {
  forgetPush,
  keepPush,
  type KenyanPush,
  type KnownPush,
  type PushSale,
  updatePush,
} from './kept-pushes'
import type { Till, WaitingSheet } from './paid-push'
import { holdPush, inWholeUnits, preparePush, reviewEarlierPushes, waitForPush } from './pay-by-push'
import { readStatus } from './push-status'
import { findSaleId } from './sale-id'

async function send(push: KenyanPush): Promise<KenyanPush> {
  const { provider, reference, sale } = push
  keepPush(push)
  const { success, data, error, statusCode } = await (provider === 'airtel'
    ? mobileMoneyGatewayService.initiateAirtelCollection(sale.phone, sale.amount, reference)
    : mobileMoneyGatewayService.initiateMpesaCollection(sale.phone, sale.amount, reference))
  if (!success) {
    // After any failure but the gateway's own no, the phone may have been asked.
    if (statusCode && !mayBeCarriedOut(statusCode)) forgetPush(push)
    throw new Error(reasonOf(error, 'Payment initiation failed'))
  }
  updatePush(push, { response: data })
  return { ...push, response: data }
}

/**
 * Asks a Kenyan phone for the money, unless an earlier push for this sale stands, and records the sale when it is paid.
 * Throws what the cashier is to read; a push that may yet be paid stays kept.
 */
export async function payByKenyanPush(
  given: PushSale,
  provider: string,
  till: Till,
  sheet: WaitingSheet,
  wait = pause,
): Promise<void> {
  if (provider !== 'airtel' && provider !== 'mpesa') throw new Error('Invalid payment provider')
  const sale = inWholeUnits(given)
  const saleId = findSaleId(sale.cartItems)
  const { paid, standing } = await reviewEarlierPushes(sale, saleId, sheet)
  const earlier = paid ?? standing
  // A question that got no answer is asked again.
  const patience = { wait, read: (push: KnownPush) => readStatus(push).catch(() => 'open' as const) }
  if (earlier) return waitForPush(earlier, till, sheet, patience)

  const prepared = await preparePush(sale, saleId)
  // The sale may be paid in another way by now.
  if (!sheet.isShown()) return
  const reference = `${provider.toUpperCase()}-${Date.now()}-${Math.floor(Math.random() * 10_000)}`
  const fresh: KenyanPush = { ...prepared, gateway: 'kenya', key: reference, reference, provider }
  await holdPush(fresh, sheet, async () => waitForPush(await send(fresh), till, sheet, patience))
}
