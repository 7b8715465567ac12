import { goOffline, goOnline, signInNewOwner } from '@test/owner-session'
import { randomUUID } from 'node:crypto'

import { aPayment } from '@test/sales'
import { aSoda, sodas, stockOnBackend, stockOnDevice } from '@test/soda'
import { storeOfflinePayment } from '@/services/domain/payments/offline-payment-store'
import { sendSale } from '@/services/domain/payments/send-sale'
import { updateProfile } from '@/services/domain/profile-service'
import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { supabase } from '@/services/platform/supabase'

import { getCachedBusinessProfile } from './receipt-profile'
import { checkReceiptExists, getReceiptById, getReceiptHistory, saveReceiptRecord } from './receipt-records'
import { getReceiptDataByPaymentId } from './stored-receipt'

let owner: string

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  owner = await signInNewOwner()
})
afterEach(goOnline)

/** Two sodas, sold to a customer. */
async function sell() {
  const customer = { id: randomUUID(), first_name: 'Neema', phone_number: '0744', user_id: owner }
  await supabase.from('customers').insert(customer).throwOnError()
  await writeTransaction((tx) => insertRows(tx, 'customers', [customer]))
  const soda = aSoda(owner)
  await stockOnBackend(soda)
  await stockOnDevice(soda)
  const sale = aPayment({ user_id: owner, customer_id: customer.id, amount: 2000 })
  return storeOfflinePayment(sale, [sodas(soda, 2)])
}

test('each receipt of a payment leaves a record, the automatic one once', async () => {
  const { id } = await sendSale(await sell())
  expect(await checkReceiptExists(id)).toBe(false)
  const first = await saveReceiptRecord(id)
  expect(await getReceiptById(first!.id)).toMatchObject({
    payment_id: id,
    receipt_type: 'thermal',
    receipt_format: 'thermal',
    print_status: 'success',
    receipt_data: null,
    error_message: null,
    printed_by: owner,
    user_id: owner,
  })
  expect(await checkReceiptExists(id)).toBe(false)
  await saveReceiptRecord(id, 'standard', 'pdf', { generated_at: 'now' }, 'failed', 'No paper')
  expect(await checkReceiptExists(id)).toBe(true)
  expect(await saveReceiptRecord(id, 'standard')).toBeNull()
  expect(await getReceiptHistory(id)).toMatchObject([
    { receipt_type: 'standard', receipt_data: { generated_at: 'now' }, error_message: 'No paper' },
    { receipt_type: 'thermal' },
  ])
  await signInNewOwner()
  expect(await getReceiptHistory(id)).toEqual([])
  expect(await saveReceiptRecord(id)).toBeNull()
})

test('a sale is the same on a receipt before and after it was sent', async () => {
  const sale = await sell()
  const content = {
    amount: 2000,
    paymentReference: sale.reference,
    customerName: 'Neema',
    customerPhone: '0744',
    items: [{ name: 'Soda', variationName: 'Regular', quantity: 2, totalPrice: 2000 }],
  }
  const payments = jest.spyOn(supabase, 'from')
  expect(await getReceiptDataByPaymentId(sale.id)).toMatchObject({ paymentId: sale.id, ...content })
  expect(await saveReceiptRecord(sale.id)).toBeNull()
  expect(await checkReceiptExists(sale.id)).toBe(false)
  expect(payments.mock.calls.flat()).not.toContain('payments')
  expect(payments.mock.calls.flat()).not.toContain('receipts')

  const sent = await sendSale(sale)
  expect(await getReceiptDataByPaymentId(sent.id)).toMatchObject({ paymentId: sent.id, ...content })
  goOffline()
  expect(await getReceiptDataByPaymentId(sale.id)).toMatchObject(content)
})

test('a receipt names the business of whoever is signed in, offline too', async () => {
  await updateProfile(owner, { business_name: "Ali's Diner", username: 'Ali' })
  expect(await getCachedBusinessProfile()).toMatchObject({ business_name: "Ali's Diner" })
  const bea = await signInNewOwner()
  await updateProfile(bea, { business_name: "Bea's Books", username: 'Bea' })
  goOffline()
  expect(await getCachedBusinessProfile()).toMatchObject({ business_name: "Bea's Books" })
  const asked = jest.spyOn(globalThis, 'fetch').mockClear()
  await getCachedBusinessProfile()
  expect(asked).not.toHaveBeenCalled()
})
