import { findSplit, listSplits, type SplitPayment } from '@/store/useSplitPaymentStore'

import type { PhoneRequest } from './phone-requests/stored-requests'
import { findSaleId } from './phone-requests/sale-id'

/** At the counter or waiting. Its goods may have been rung up again after a restart. */
export const findSplitOfSale = (saleId: string | null): SplitPayment | undefined =>
  listSplits().find(
    ({ isActive, ctx }) => isActive && saleId !== null && findSaleId(ctx?.cartItems ?? []) === saleId,
  )

/** The one that it was sent for, or that was begun anew for the same sale. */
export const findSplitOfRequest = ({ part, saleId }: PhoneRequest): SplitPayment | undefined =>
  part ? (findSplit(part.splitId) ?? findSplitOfSale(saleId)) : undefined
