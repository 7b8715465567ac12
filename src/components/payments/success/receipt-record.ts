/*
 * Resolves at once with no value, whatever payment and sale it gets.
 */
import type { HandedOverPayment, RecordedSale } from './record-payment'

export async function saveReceiptRecordToDatabase(_handedOver: HandedOverPayment, _sale: RecordedSale) {}
