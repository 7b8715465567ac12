import { fetchSnippePaymentStatus } from '@/services/domain/payments/snippe/snippe-service'

import type { AcceptedPush } from './kept-pushes'

export const POLL_EVERY_MS = 5000
/** As many as a cashier waits for. */
export const POLLS = 36

export const readStatus = ({ reference }: AcceptedPush): Promise<string> =>
  fetchSnippePaymentStatus(reference, 'checkout')

export const isRefusal = (status: string): boolean =>
  ['failed', 'expired', 'cancelled', 'voided', 'reversed'].includes(status)

/** Its question may still stand on the customer's phone. */
export const isFresh = ({ sentAt }: AcceptedPush): boolean => Date.now() - sentAt < POLLS * POLL_EVERY_MS
