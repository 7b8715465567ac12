import { modifiersTotalOf } from '@/services/domain/cart/cart-line'
import { getDiscountNames } from '@/services/domain/discount-service'
import { ThermalPrinterService } from '@/services/domain/printing'
import type { ReceiptData } from '@/services/domain/printing/receipt-data'
import { sumOf } from '@/services/domain/reports/values'
import type { BusinessProfile } from '@/types/profile'
import { capitalized } from '@/utils/names'

import {
  createReceiptDataFromPayment,
  type HtmlReceiptData,
  type ReceiptCashier,
  type ReceiptPaymentInput,
} from './receipt-data'

/** Every receipt of a sale comes from here, the first as well as a reprint. */
export async function describeSale(
  payment: ReceiptPaymentInput,
  profile: Partial<BusinessProfile> | null,
  cashier: ReceiptCashier | null,
): Promise<HtmlReceiptData> {
  const discounted = [payment, ...(payment.items ?? [])]
  const discountNames = await getDiscountNames(discounted.map(({ discount_id }) => discount_id))
  return createReceiptDataFromPayment(payment, profile ?? {}, cashier, discountNames)
}

/** As the receipt printer takes it. */
export function toPrinted(receipt: HtmlReceiptData, transactionId?: string): ReceiptData {
  const { items, taxes, subtotal, discount, namedDiscount, paidParts, unpaidStatus } = receipt
  const taxBreakdown = taxes.map(({ name, amount, isAdded }) => ({
    name,
    amount,
    method: isAdded ? ('exclusive' as const) : ('inclusive' as const),
  }))
  const printed = ThermalPrinterService.createReceiptDataFromPayment({
    ...receipt,
    ownerName: receipt.businessOwner,
    contactPhone: receipt.businessPhone,
    receiptNumber: receipt.paymentReference,
    paymentMethod: capitalized(receipt.paymentMethod),
    cartItems: items.map(({ unitPrice, discountAmount, ...item }) => ({
      ...item,
      price: unitPrice,
      modifiersTotal: modifiersTotalOf(item.modifiers),
      discount_amount: discountAmount,
    })),
    discountAmount: discount,
    transactionId,
  })
  return {
    ...printed,
    // Without lines the amount is all that is known.
    ...(items.length > 0 && { subtotal, tax: sumOf(taxes, ({ amount }) => amount), taxBreakdown }),
    namedDiscount,
    paidParts,
    unpaidStatus,
    timestamp: new Date(receipt.createdAt),
  }
}

/** Prints once, on the printer for receipts. Throws when it did not print. */
export async function printReceipt(receipt: HtmlReceiptData, transactionId?: string): Promise<void> {
  await ThermalPrinterService.printReceiptByFunction(toPrinted(receipt, transactionId))
}
