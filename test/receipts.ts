import {
  createReceiptDataFromPayment,
  type ReceiptData,
  type ReceiptDataInput,
} from '@/services/domain/printing/receipt-data'

export const printedAt = new Date(2026, 2, 5, 14, 7)

/** Two burgers, paid in cash. */
export const aReceipt = (over: Partial<ReceiptDataInput> = {}): ReceiptData => ({
  ...createReceiptDataFromPayment({
    businessName: 'Harbour Grill',
    businessAddress: 'Quay 1',
    ownerName: 'Ada',
    receiptNumber: '#R-1',
    amount: 10,
    paymentMethod: 'Cash',
    paymentType: 'Sale',
    cartItems: [{ name: 'Burger', variationName: 'Regular', quantity: 2, price: 5, totalPrice: 10 }],
    ...over,
  }),
  timestamp: printedAt,
})
