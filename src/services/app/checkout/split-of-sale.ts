import { findSplit, listSplits, type SplitPayment } from '@/store/useSplitPaymentStore'

import type { Push } from './pushes/kept-pushes'
import { findSaleId } from './pushes/sale-id'

/** At the counter or waiting. A restart may have made other lines of its goods. */
export const findSplitOfSale = (saleId: string | null): SplitPayment | undefined =>
  listSplits().find(
    ({ isActive, ctx }) => isActive && saleId !== null && findSaleId(ctx?.cartItems ?? []) === saleId,
  )

/** The one that it was sent for, or that was begun anew for the same sale. */
export const findSplitOfPush = ({ part, saleId }: Push): SplitPayment | undefined =>
  part ? (findSplit(part.splitId) ?? findSplitOfSale(saleId)) : undefined
