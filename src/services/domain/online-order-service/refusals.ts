import type { OnlineOrderStatus } from '@/types/online-order'
import { codeOf, RefusedError } from '@/utils/errors'

export const ONLINE_ORDER_ALREADY_CLAIMED = 'ONLINE_ORDER_ALREADY_CLAIMED'
export const ONLINE_ORDER_CANCELLED = 'ONLINE_ORDER_CANCELLED'
export const ONLINE_ORDER_PAYMENT_FAILED = 'ONLINE_ORDER_PAYMENT_FAILED'
export const ONLINE_ORDER_MISSING_VARIATION = 'ONLINE_ORDER_MISSING_VARIATION'
export const ONLINE_ORDER_SOLD_ELSEWHERE = 'ONLINE_ORDER_SOLD_ELSEWHERE'

/** An error of this service or of the database: nothing was changed. After any other failure, something may be. */
export const isRefusal = (error: unknown): boolean =>
  /^(ONLINE_ORDER_|PGRST|P0|\d\d)/.test(codeOf(error) ?? '')

/** With the status 409, so that a write from a screen is not tried again. */
export const refusal = (code: string, message: string): Error =>
  Object.assign(new Error(message), { code, status: 409 })

export const alreadyClaimed = () =>
  refusal(ONLINE_ORDER_ALREADY_CLAIMED, 'Online order was already claimed by another POS device.')

export const cancelled = () => refusal(ONLINE_ORDER_CANCELLED, 'Online order was cancelled.')

export const paymentFailed = () =>
  refusal(ONLINE_ORDER_PAYMENT_FAILED, 'The payment of the online order has failed.')

export const soldElsewhere = () =>
  refusal(ONLINE_ORDER_SOLD_ELSEWHERE, 'Another location sells a part of the online order.')

/** Somebody else has dealt with the order since the caller looked at it. */
export class OnlineOrderMovedOn extends RefusedError {
  readonly status: OnlineOrderStatus

  constructor(status: OnlineOrderStatus) {
    super(`It was marked as ${status.toLowerCase()} by somebody else meanwhile.`)
    this.status = status
  }
}
