/*
 * Checks how sales get their number on this device and how their lines are read back with catalog
 * names. The tests go through the real local tables, so rows left by one test count in the next.
 */
import { anItem } from '@test/catalog'
import { aPayment, aPaymentItem } from '@test/sales'
import { executeSelectQuery, safeExecuteQuery } from './engine'
import { getPaymentItemsByPaymentId, insertPaymentAutoId } from './offline-payments'
import { insertRows } from './rows'
import { writeTransaction } from './transaction'

test('sales stored at the same moment get numbers of their own, counted on from the largest', async () => {
  // Each insert reads the largest id and adds one within its own write transaction, so three
  // started together cannot read the same maximum.
  expect(await Promise.all([1, 2, 3].map(() => insertPaymentAutoId(aPayment())))).toEqual([1, 2, 3])
  await safeExecuteQuery('DELETE FROM payments WHERE id = 2')
  // Ids 1 and 7 remain, so the next is 7 + 1 = 8. The freed 2 and 3 are not used again.
  await safeExecuteQuery('UPDATE payments SET id = 7 WHERE id = 3')
  const { sync_status: _, ...unmarked } = aPayment({
    sync_status: null,
    provider_metadata: { network: 'M-Pesa' },
  })
  expect(await insertPaymentAutoId(unmarked)).toBe(8)
  expect(await executeSelectQuery('SELECT * FROM payments WHERE id = 8')).toMatchObject([
    { reference: unmarked.reference, sync_status: 'pending', provider_metadata: '{"network":"M-Pesa"}' },
  ])
})

test('a sale without an amount is refused', async () => {
  const errors = jest.spyOn(console, 'error').mockImplementation(() => undefined)
  // The insert throws inside the transaction, and the caller gets null instead of the error.
  expect(await insertPaymentAutoId(aPayment({ amount: undefined }))).toBeNull()
  errors.mockRestore()
})

test('lines come with the names that the catalog still has', async () => {
  const { variations, ...item } = anItem({ name: 'Pilau', tile_color: '#801cfc' })
  const [variation] = variations!
  const sold = aPaymentItem({ payment_id: '42', item_id: item.id, variation_id: variation!.id })
  const gone = aPaymentItem({ payment_id: '42' })
  await writeTransaction(async (tx) => {
    await insertRows(tx, 'pos_items', [item])
    await insertRows(tx, 'pos_variations', [variation!])
    // The third line belongs to another sale and must not be found.
    await insertRows(tx, 'payment_items', [sold, gone, aPaymentItem()])
  })
  expect(await getPaymentItemsByPaymentId(42)).toEqual([
    expect.objectContaining({
      id: sold.id,
      itemName: 'Pilau',
      variationName: 'Regular',
      itemImage: null,
      itemTileColor: '#801cfc',
    }),
    expect.objectContaining({ id: gone.id, itemName: null, variationName: null }),
  ])
})
