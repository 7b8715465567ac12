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
  const { items, taxes, total, discount, namedDiscount, paidParts, unpaidStatus } = receipt
  return {
    storeName: receipt.businessName,
    storeAddress: receipt.businessAddress,
    contactPhone: receipt.businessPhone,
    receiptNumber: receipt.paymentReference,
    transactionId,
    cashier: receipt.cashierName || receipt.businessOwner,
    customerName: receipt.customerName,
    timestamp: new Date(receipt.createdAt),
    items: items.map(({ modifiers, unitPrice, totalPrice, discountAmount, ...item }) => ({
      ...item,
      price: unitPrice + modifiersTotalOf(modifiers),
      total: totalPrice,
      discount: discountAmount,
    })),
    // Without lines the amount is all that is known.
    subtotal: items.length > 0 ? receipt.subtotal : total + discount,
    discountAmount: discount,
    namedDiscount,
    tax: sumOf(taxes, ({ amount }) => amount),
    taxBreakdown: taxes.map(({ name, amount, isAdded }) => ({
      name,
      amount,
      method: isAdded ? 'exclusive' : 'inclusive',
    })),
    total,
    paymentMethod: capitalized(receipt.paymentMethod),
    paymentType: receipt.paymentType,
    paidParts,
    unpaidStatus,
    change: receipt.changeAmount,
  }
}

/** Prints once, on the printer for receipts. Throws when it did not print. */
export async function printReceipt(receipt: HtmlReceiptData, transactionId?: string): Promise<void> {
  await ThermalPrinterService.printReceiptByFunction(toPrinted(receipt, transactionId))
}
