/*
 * Hooks for a screen's writes to recorded sales: giving one another date, changing one, and
 * storing or producing its receipt. Each hands a service call to `useWrite`, which runs it as a
 * mutation. A plain change also goes through `useTransactionStore`, which is edited before the
 * service is asked and put back if the call fails.
 */
import { updatePaymentCreationDate } from '@/services/domain/payments/payment-changes'
import type { PaymentChange } from '@/services/domain/payments/stored-payments'
import {
  type ReceiptFormat,
  type ReceiptType,
  saveReceiptRecord,
} from '@/services/domain/receipt-service/receipt-records'
import { changeTransaction } from '@/services/domain/transactions/history'
import { generateReceiptForPayment } from '@/services/domain/transactions/reprints'
import { appEvents } from '@/services/platform/events'
import { mayBeOnline } from '@/services/platform/online'
import { queryKeys } from '@/services/platform/query-keys'
import { useTransactionStore } from '@/store/useTransactionStore'
import type { Json } from '@/types/database'

import { useWrite } from './useWrite'

/** Needs no `refresh`: the service announces the change, and the lists then read that sale again. */
export const useBackdateTransaction = () =>
  useWrite({
    write: async ({ id, date }: { id: number; date: Date }) =>
      updatePaymentCreationDate(id, date.toISOString(), await mayBeOnline()),
  })

/** Shows the change at once. When it fails it is taken back here, since a read with the old answer changes nothing. */
async function updateTransaction({ id, updates }: { id: number; updates: PaymentChange }) {
  const store = useTransactionStore.getState()
  // Must be read before the store is changed, or the rollback would restore the new values. It is
  // undefined when the store does not hold the sale, and then nothing is put back.
  const before = store.transactions.find((record) => record.id === id)
  store.updateTransaction(id, updates)
  try {
    await changeTransaction(id, updates)
  } catch (error) {
    if (before) store.updateTransaction(id, before)
    // Thrown again so that the mutation fails too: if it ended here, `onDone` would announce a
    // change that was not stored.
    throw error
  }
}

export const useUpdateTransaction = () =>
  useWrite({
    write: updateTransaction,
    // `useTransactionEvents` listens for this and renews the sale with that id.
    onDone: (_, { id }) => appEvents.emit('TRANSACTION_UPDATED', { paymentId: id, timestamp: Date.now() }),
    refresh: [queryKeys.transactions.all()],
  })

interface ReceiptNote {
  paymentId: number
  receiptType: ReceiptType
  receiptFormat: ReceiptFormat
  receiptData?: Json
  printStatus?: 'success' | 'failed'
  errorMessage?: string
}

export const useSaveReceipt = () =>
  useWrite({
    // A mutation takes a single input, so the service's positional arguments travel as one object.
    write: ({ paymentId, receiptType, receiptFormat, receiptData, printStatus, errorMessage }: ReceiptNote) =>
      saveReceiptRecord(paymentId, receiptType, receiptFormat, receiptData, printStatus, errorMessage),
  })

export const useGenerateReceipt = () => useWrite({ write: generateReceiptForPayment })
