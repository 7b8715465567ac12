import type { CartLine } from '@/types/cart'

import { toSoldColumns } from './offline-payment-rows'
import { normalizeCartItemsForPayment } from './payment-lines'
import { settleLines } from './settled-lines'

/** The lines of a sale as its stored copy will have them. */
export const bookedLinesOf = (
  lines: readonly CartLine[],
  sale: { amount: number; discountAmount?: number },
) =>
  settleLines(normalizeCartItemsForPayment(lines), sale).map((line) => ({
    ...toSoldColumns(line),
    id: line.id,
    itemName: line.name,
    variationName: line.variationName,
  }))
