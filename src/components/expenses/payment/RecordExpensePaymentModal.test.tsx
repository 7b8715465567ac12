import { act, screen, waitFor } from '@testing-library/react-native'
import { loseAnswers } from '@test/lost-answers'
import { answerAlert } from '@test/notices'
import { fill, press, renderScreen } from '@test/render-screen'
import { type Shop, signInToShop } from '@test/shop'
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { useExpenses, useIsBillOutdated } from '@/hooks/queries/useExpenses'
import { expenseService } from '@/services/domain/expense-service'
import { useExpenseStore } from '@/store/useExpenseStore'

import { RecordExpensePaymentModal } from './RecordExpensePaymentModal'

let shop: Shop
const store = useExpenseStore.getState

beforeEach(async () => {
  jest.spyOn(console, 'error').mockImplementation()
  shop = await signInToShop()
})
afterEach(() => jest.restoreAllMocks())

function SelectedBill() {
  const { selectedExpense: bill, expenseFilter } = useExpenseStore()
  const { refetch } = useExpenses(expenseFilter)
  const isOutdated = useIsBillOutdated(bill?.id ?? '')
  const [isPaying, setPaying] = useState(false)
  if (!bill) return null
  return (
    <>
      <Button label={isOutdated ? 'Resting' : 'Pay'} onPress={() => setPaying(true)} />
      <Button label="Read again" onPress={refetch} />
      <RecordExpensePaymentModal expense={bill} visible={isPaying} onClose={() => setPaying(false)} />
    </>
  )
}

async function openBill(amount: number, paid_amount = 0) {
  const vendor_id = await shop.add('pos_vendors', { name: 'Dairy' })
  const id = await shop.add('pos_expenses', { vendor_id, amount, paid_amount, location_id: shop.locationId })
  store().setSelectedExpense(await expenseService.getExpense(id))
  await renderScreen(<SelectedBill />)
  await waitFor(() => expect(store().expenses).toHaveLength(1))
}

async function pay(amount: string, notes = '') {
  await press('Pay')
  await fill('Payment amount', amount)
  await fill('Notes (optional)', notes)
  await press('Record payment')
}

const billBecomes = (fields: object) => waitFor(() => expect(store().selectedExpense).toMatchObject(fields))

test('a bill is paid in two steps, and leaves the selection with a filter that excludes it', async () => {
  await openBill(300)
  await pay('120,50', ' first half ')
  await screen.findByText('Payment has been recorded successfully')
  await billBecomes({ paid_amount: 120.5, status: 'partial' })
  await pay('179.5', '  ')
  await billBecomes({ paid_amount: 300, status: 'paid' })
  expect(await expenseService.getExpensePayments(store().selectedExpense!.id)).toMatchObject([
    { amount: 179.5, notes: null, payment_method: 'manual' },
    { amount: 120.5, notes: 'first half' },
  ])

  act(() => store().setExpenseFilter('outstanding'))
  await waitFor(() => expect(store().selectedExpense).toBeNull())
})

test('what remains is accepted to the cent, and nothing above it or that is no amount', async () => {
  await openBill(100.1, 33.4)
  const sending = jest.spyOn(expenseService, 'createExpensePayment')
  await press('Pay')
  for (const refused of ['66.71', '', '0', '0.004', '-5', '.', '12abc', '1e1']) {
    await fill('Payment amount', refused)
    await press('Record payment')
  }
  expect(sending).not.toHaveBeenCalled()

  await fill('Payment amount', '66.70')
  await press('Record payment')
  await billBecomes({ status: 'paid' })
})

test('thousands written with a point are asked about, and those with a blank are paid', async () => {
  await openBill(340_000)
  await pay('100.000')
  await screen.findByText('Write 100,000 or 100')
  await fill('Payment amount', '100 000')
  await press('Record payment')
  await billBecomes({ paid_amount: 100_000 })
})

test('a payment whose answers are all lost shows on the bill, and counts once when it is pressed again', async () => {
  await openBill(300)
  loseAnswers('POST', 'pos_expense_payments', 3)
  await pay('100')
  await screen.findByText('Error')
  await billBecomes({ paid_amount: 100 })

  await press('Record payment')
  await screen.findByText('Payment recorded')
  expect(await shop.read('pos_expense_payments')).toMatchObject([{ amount: 100 }])
})

test('after a payment the bill rests until it has been read again', async () => {
  await openBill(300)
  const reconnect = loseAnswers('GET', 'pos_expenses')
  await pay('100')
  await screen.findByText('Payment recorded')
  await screen.findByRole('button', { name: 'Resting' })
  expect(store().selectedExpense).toMatchObject({ paid_amount: 0 })

  reconnect()
  await press('Read again')
  await screen.findByRole('button', { name: 'Pay' })
  expect(store().selectedExpense).toMatchObject({ paid_amount: 100 })
})

test('closed and opened again, the form is empty', async () => {
  await openBill(300)
  await press('Pay')
  await fill('Payment amount', '12')
  await press('Close')
  await answerAlert('Discard')
  await press('Pay')
  expect((await screen.findByLabelText('Payment amount')).props.value).toBe('')
})
