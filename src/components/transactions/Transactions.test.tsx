import { type Shop, signInToShop, workAs } from '@test/shop'
import { assignPrinter } from '@test/assign-printer'
import { holdAnswers } from '@test/late-answers'
import { alerts, answerAlert } from '@test/notices'
import { failNext, goOffline, goOnline } from '@test/owner-session'
import { startPrinter } from '@test/printer'
import { press, renderScreen, TABLET } from '@test/render-screen'
import { ringUpTradingDay } from '@test/trading-day'
import { aSoldLine, aTransaction, sellElsewhere } from '@test/transactions'

import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'
import { addHours } from 'date-fns/addHours'
import { subDays } from 'date-fns/subDays'
import { Text } from 'react-native'

import MomentDialog from '@/components/ui/form/MomentDialog'
import { useUpdateTransaction } from '@/hooks/queries/useTransactionWrites'
import { Button } from '@/components/ui/Button'
import { storeCardPaymentInfo } from '@/services/domain/payments/record-sale'
import { ThermalPrinterService } from '@/services/domain/printing'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { printedPages } from '@/services/platform/device/print.node'
import { useTransactionStore } from '@/store/useTransactionStore'

import { TransactionDetailScreen } from './TransactionDetailScreen'
import { TransactionInfoSheet } from './TransactionInfoSheet'
import { TransactionsOld } from './TransactionsOld'

let shop: Shop
beforeEach(async () => {
  shop = await signInToShop()
  printedPages.length = 0
})
afterEach(async () => {
  await act(goOnline)
  for (const table of ['payments', 'payment_items']) await safeExecuteQuery(`DELETE FROM ${table}`)
})

const count = (text: string | RegExp) => screen.queryAllByText(text).length
const sellHere = (reference: string) =>
  storeCardPaymentInfo({ reference, amount: 4321, isOnline: false, isMoneyTaken: true })
const receipts = () => shop.read('receipts')

/** Taps until the tap counts: the first may come just as the screen selects a sale by itself. */
const open = (row: RegExp, detail: string | RegExp) =>
  waitFor(() => {
    if (count(detail) === 0) fireEvent.press(screen.getByRole('button', { name: row }))
    expect(count(detail)).toBeGreaterThan(0)
  })

async function pick(button: string, moment: Date) {
  await press(button)
  const { onPick, onClose } = (await waitFor(() => screen.UNSAFE_getByType(MomentDialog))).props
  act(() => void [onClose(), onPick(moment)])
}

async function backdateTo(day: Date) {
  await press('Backdate transaction')
  await press('Yes, Backdate')
  await pick('Change Date', day)
  await press('Update Date')
}

async function withPrinter(work: (printer: Awaited<ReturnType<typeof startPrinter>>) => Promise<void>) {
  const printer = await startPrinter()
  await assignPrinter(printer.record, 'receipts')
  try {
    await work(printer)
  } finally {
    await ThermalPrinterService.removePrinter(printer.record.id)
    await printer.switchOff()
  }
}

describe('the tab', () => {
  test("shows a day's sales, what was not received, and a split with its parts", async () => {
    await ringUpTradingDay(shop)
    await renderScreen(<TransactionsOld />)
    await screen.findByText('Today')
    expect([count('PENDING'), count('UNPAID'), count('OFFLINE')]).toEqual([1, 1, 0])
    await open(/27,900/, 'SOLD ITEMS')
    await screen.findByText(/^M-PESA PAYMENT \d\d\/\d\d\/\d{4}, /)
    for (const text of [/^CASH PAYMENT/, /29,000/, /^-.*2,900/, /1,800/, 'Served by Not assigned'])
      expect(count(text)).toBeGreaterThan(0)
    await press('Close')
    expect(count('SOLD ITEMS')).toBe(0)
  })

  test('a sale of another register appears untouched, and the chosen one stays selected', async () => {
    await renderScreen(<TransactionsOld />, { size: TABLET })
    await screen.findByText('No Transactions')
    screen.getByText('Select a transaction to view details')
    await sellElsewhere(shop, { amount: 111 }, { amount: 222 })
    await screen.findByText(/222.* Sale/)
    await open(/111/, /111.* Sale/)
    await sellElsewhere(shop, { amount: 333 })
    await screen.findByText(/333/)
    screen.getByText(/111.* Sale/)
  })

  test.each(['Paid Twice', 'Unconfirmed', 'failed'])(
    'a payment that is "%s" is shown as no sale',
    async (payment_status) => {
      const facts = { reference: 'SN-12345678', mobile_no: '255712345678', response_desc: 'Ask the gateway.' }
      await sellElsewhere(shop, { ...facts, payment_status })
      await renderScreen(<TransactionsOld />, { size: TABLET })
      await screen.findByText(/1,000.* Payment$/)
      for (const fact of Object.values(facts)) screen.getByText(fact)
      expect(count(payment_status.toUpperCase())).toBe(2)
      expect(count(/ Sale$|SOLD ITEMS|Receipt #|Print Thermal/)).toBe(0)
    },
  )

  test('the next page is loaded at the end of the list', async () => {
    await sellElsewhere(shop, ...Array.from({ length: 21 }, () => ({})))
    await renderScreen(<TransactionsOld />)
    const today = await screen.findByText('Today')
    fireEvent(today, 'endReached')
    await waitFor(() => expect(useTransactionStore.getState().transactions).toHaveLength(21))
    expect(useTransactionStore.getState()).toMatchObject({ hasMore: false, currentPage: 1 })
  })

  test('scrolled back, only what has changed is read', async () => {
    const old = Array.from({ length: 50 }, (_, n) => ({
      reference: `OLD-${n}`,
      created_at: new Date(Date.now() - (n + 1) * 60_000).toISOString(),
    }))
    const ids = await sellElsewhere(shop, ...old)
    const references = () => useTransactionStore.getState().transactions.map(({ reference }) => reference)
    const has = (length: number) => waitFor(() => expect(references()).toHaveLength(length))
    await renderScreen(<TransactionsOld />)
    const today = await screen.findByText('Today')
    await waitFor(() => {
      fireEvent(today, 'endReached')
      expect(references()).toHaveLength(50)
    })
    await sellElsewhere(shop, { reference: 'FIRST' })
    await has(51)

    const requests = jest.spyOn(globalThis, 'fetch')
    await sellElsewhere(shop, { reference: 'NEW' })
    await has(52)
    await shop.client.from('payments').delete().eq('id', ids[5]).throwOnError()
    await has(51)
    await shop.client.from('payments').update({ reference: 'CHANGED' }).eq('id', ids[40]).throwOnError()
    await waitFor(() => expect(references()[41]).toBe('CHANGED'))
    expect(references().slice(0, 3)).toEqual(['NEW', 'FIRST', 'OLD-0'])
    expect(requests.mock.calls.filter(([url]) => /payments\?.*limit=21/.test(String(url)))).toEqual([])
    requests.mockRestore()
  })

  test("a cashier who takes over never sees the owner's list, nor asks for it", async () => {
    await sellElsewhere(shop, { amount: 111 })
    await renderScreen(<TransactionsOld />, { size: TABLET })
    await screen.findByText(/111.* Sale/)
    const ada = await act(() => workAs('cashier'))
    expect(count(/111/)).toBe(0)
    const requests = jest.spyOn(globalThis, 'fetch')
    await sellElsewhere(shop, { amount: 222, team_member_id: ada.id }, { amount: 333 })
    await screen.findByText(/222.* Sale/)
    expect([count(/333/), count('Served by Ada')]).toEqual([0, 2])
    const reads = requests.mock.calls
      .map(([url]) => String(url))
      .filter((url) => /payments\?.*order=/.test(url))
    expect(new Set(reads.map((url) => url.includes(`team_member_id=eq.${ada.id}`)))).toEqual(new Set([true]))
  })

  test('a waiting sale is listed while the backend does not answer', async () => {
    await sellHere('WAITS')
    await failNext(shop.userId, 'GET', 'payments', 'hang')
    await renderScreen(<TransactionsOld />, { size: TABLET })
    await screen.findByText('OFFLINE')
    await screen.findByText('Pending Sync')
  })

  test('offline is not shown as a shop without sales', async () => {
    await renderScreen(<TransactionsOld />)
    act(goOffline)
    await screen.findByText('You are offline')
  })

  test('a backdated sale moves to its day; a failure keeps the picker, and the future is refused', async () => {
    const [id] = await sellElsewhere(shop, {})
    await renderScreen(<TransactionsOld />, { size: TABLET })
    await failNext(shop.userId, 'PATCH', 'payments')
    await backdateTo(addHours(new Date(), 25))
    screen.getByText('The date and time cannot be later than now.')
    expect(alerts()).toEqual([])
    await pick('Change Date', subDays(new Date(), 1))
    await press('Update Date')
    expect(await answerAlert()).toMatchObject({ title: 'Update Failed' })
    await press('Update Date')
    expect(await answerAlert()).toMatchObject({ title: 'Date Updated' })
    await screen.findByText('Yesterday')
    const [{ created_at }] = await shop.read('payments', { id })
    expect(new Date(created_at).getDate()).toBe(subDays(new Date(), 1).getDate())
  })

  test('a cashier who may read no reports backdates a sale', async () => {
    const ada = await workAs('cashier')
    await sellElsewhere(shop, { team_member_id: ada.id })
    await renderScreen(<TransactionsOld />, { size: TABLET })
    await press('Backdate transaction')
    await press('Yes, Backdate')
    await screen.findByRole('button', { name: 'Change Date' })
  })

  test('online, a waiting sale is backdated where it lives, and stays one', async () => {
    await sellHere('WAITS')
    await renderScreen(<TransactionsOld />, { size: TABLET })
    await backdateTo(subDays(new Date(), 1))
    expect(await answerAlert()).toMatchObject({ title: 'Date Updated' })
    await waitFor(() => expect(useTransactionStore.getState().transactions[0]?.id).toBeGreaterThan(1e9))
    expect([count('Today'), count('Yesterday'), count('OFFLINE')]).toEqual([0, 1, 0])
  })

  test('a reprint has the day of its sale and leaves a record; so does a failed one, which offers a PDF', async () => {
    await sellElsewhere(shop, { created_at: '2025-03-15T12:00:00Z' })
    await renderScreen(<TransactionsOld />, { size: TABLET })
    await press('Print Thermal')
    expect(await answerAlert('Cancel')).toMatchObject({ title: 'No Printer Connected' })
    await withPrinter(async (printer) => {
      await press('Print Thermal')
      await press('OK')
      expect(printer.jobs.join()).toContain('15/03/2025')
      printer.refuse()
      await press('Print Thermal')
      expect(await answerAlert('Print PDF')).toMatchObject({ title: 'Print Error' })
    })
    await waitFor(async () => expect(await receipts()).toHaveLength(3))
    const outcomes = (await receipts()).map(
      (row) => `${row.receipt_type} ${row.receipt_format} ${row.print_status}`,
    )
    expect(outcomes.sort()).toEqual([
      'reprint pdf success',
      'reprint thermal failed',
      'reprint thermal success',
    ])
  })
})

test('a change that fails is taken back', async () => {
  const Change = () => {
    const { mutate, isError } = useUpdateTransaction()
    return (
      <Button
        label={isError ? 'Failed' : 'Change'}
        onPress={() => mutate({ id: 1, updates: { amount: 5 } })}
      />
    )
  }
  useTransactionStore.getState().setTransactions([aTransaction()])
  await renderScreen(<Change />)
  await press('Change')
  await screen.findByText('Failed')
  expect(useTransactionStore.getState().transactions).toMatchObject([{ amount: 1000 }])
})

describe('the info sheet', () => {
  test('shows a credit sale, sends and prints its receipt, and says when nothing was backdated', async () => {
    const payment = aTransaction({
      created_at: new Date().toISOString(),
      api_source: 'CREDIT_SALE',
      payment_status: 'partial',
      provider_metadata: { amount_paid: 400, balance_due: 600 },
      items: [
        aSoldLine({ itemName: null, item_id: 'abcdef123', variation_id: '123456789' }),
        aSoldLine({ itemName: null }),
      ],
    })
    const customClose = jest.fn()
    await renderScreen(<TransactionInfoSheet payment={payment} customClose={customClose} />)
    for (const text of ['Partial Payment', '600', 'Item ID: abcdef', 'Var ID: 123456 (x1)', 'Unknown Item'])
      screen.getByText(text)
    expect(count(/Due Date|^Sh |TZS.*(TZS|TSh)/)).toBe(0)
    await press('Send receipt')
    await waitFor(() => expect(printedPages).toHaveLength(1))
    await withPrinter(async (printer) => {
      await press('Print receipt')
      await press('OK')
      expect(printer.jobs.join()).toMatch(/olive kitchen/i)
      expect(printer.jobs.join()).toMatch(/Status: +PARTIAL/)
    })
    await backdateTo(subDays(new Date(), 1))
    expect(await answerAlert()).toMatchObject({ title: 'Update Failed' })
    expect(customClose).not.toHaveBeenCalled()
  })

  test('a date that is stored after it was closed closes no other', async () => {
    const [id] = await sellElsewhere(shop, {})
    const payment = aTransaction({ id, created_at: new Date().toISOString() })
    const customClose = jest.fn()
    const { rerender } = await renderScreen(
      <TransactionInfoSheet payment={payment} customClose={customClose} />,
    )
    const { whenAsked, release } = holdAnswers('payments')
    await backdateTo(subDays(new Date(), 1))
    await act(whenAsked)
    rerender(<Text>Sale</Text>)
    release()
    expect(await answerAlert()).toMatchObject({ title: 'Date Updated' })
    expect(customClose).not.toHaveBeenCalled()
  })

  test('calls the cents that a phone has not paid no discount', async () => {
    const payment = aTransaction({
      payment_method: 'M-Pesa',
      discount_amount: 0.5,
      items: [aSoldLine({ total_price: 1000.5 })],
    })
    await renderScreen(<TransactionInfoSheet payment={payment} customClose={jest.fn()} />)
    screen.getByText('Rounding')
  })

  test('without a payment offers nothing', async () => {
    await renderScreen(<TransactionInfoSheet customClose={jest.fn()} />)
    screen.getByText('Payment information not available')
    expect(screen.queryAllByRole('button', { name: 'Backdate transaction' }).length).toBe(0)
  })
})

describe('the detail screen', () => {
  test('tries a failed print once, and records only what succeeded', async () => {
    const [id] = await sellElsewhere(shop, { reference: 'ref-abcd1234' })
    await renderScreen(<TransactionDetailScreen />, { params: { transactionId: String(id) } })
    await screen.findByText('ABCD1234')
    await withPrinter(async () => {
      const print = jest
        .spyOn(ThermalPrinterService, 'printReceiptByFunction')
        .mockRejectedValueOnce(new Error('No paper'))
      await press('Print Receipt')
      expect(await answerAlert()).toEqual({
        title: 'Print Error',
        message: 'Failed to print receipt: No paper',
      })
      expect(print).toHaveBeenCalledTimes(1)
    })
    await press('Print')
    await answerAlert('PDF')
    expect(await answerAlert()).toMatchObject({ title: 'Success' })
    await waitFor(async () =>
      expect(await receipts()).toMatchObject([{ receipt_data: { method: 'pdf_export' } }]),
    )
  })

  test.each([undefined, { transactionId: '999' }])('finds nothing for %j', async (params) => {
    const { router } = await renderScreen(<TransactionDetailScreen />, { params })
    await press('Go Back')
    expect(router.back).toHaveBeenCalled()
  })
})
