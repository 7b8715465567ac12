import { aSoldLine, aTransaction } from '@test/transactions'

import { useTransactionStore } from './useTransactionStore'

const store = useTransactionStore.getState
const shownIds = () => store().filteredTransactions.map(({ id }) => id)
const cash = aTransaction({ id: 1, reference: 'A', items: [aSoldLine({ itemName: 'Mango Juice' })] })
const pending = aTransaction({ id: 2, reference: 'B', payment_status: 'Pending', mobile_no: '0712' })

beforeEach(() => {
  store().resetState()
  store().setTransactions([cash, pending])
})

test('only received money counts, and an appended record only once', () => {
  store().appendTransactions([cash, aTransaction({ id: 3, amount: 50, payment_status: 'success' })])
  store().addTransaction(aTransaction({ id: 4, amount: 7, payment_status: 'Success' }))
  expect(shownIds()).toEqual([4, 1, 2, 3])
  expect(store().totalReceived).toBe(1007)
})

test.each([
  ['JUICE', [1]],
  ['071', [2]],
  ['pend', [2]],
  ['', [1, 2]],
])('the search "%s" finds %j', (text, ids) => {
  store().setSearchQuery(text)
  expect(shownIds()).toEqual(ids)
})

test('the selection follows its record while that is listed, and stays when it is not', () => {
  store().setSelectedTransaction(cash)
  store().setTransactions([{ ...cash, amount: 5 }])
  store().updateTransaction(1, { product: 'Changed' })
  store().setTransactions([])
  store().updateTransaction(1, { product: 'Not listed' })
  expect(store().selectedTransaction).toMatchObject({ amount: 5, product: 'Changed' })
})
