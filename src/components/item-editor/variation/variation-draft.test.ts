import '@test/register-settings'

import { randomUUID } from 'node:crypto'

import { anItemEdit, aVariation } from '@test/catalog'
import { goOffline } from '@test/owner-session'
import { signInToShop } from '@test/shop'
import { until } from '@test/until'

import { toStockAdjustment } from '@/components/stock/stock-adjustment'
import { findLocalItem } from '@/services/domain/pos-service/items'
import { updateItem } from '@/services/domain/pos-service/update-item'
import { syncAndCatchUp } from '@/services/app/sync-and-catch-up'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import type { StockAdjustmentType } from '@/types/stock'

import {
  haveVariationsChanged,
  toVariationDraft,
  toVariationInput,
  type VariationDraft,
  withChangeElsewhere,
  withStockAdjustment,
  withTracking,
} from './variation-draft'
import { buildVariation, filterCents, filterExpiry, toVariationForm } from './variation-form'

function adjusted(variation: VariationDraft, ...steps: [StockAdjustmentType, number][]) {
  return steps.reduce((draft, [type, amount]) => {
    const subject = { variation: { id: draft.id, stock_quantity: draft.stock_quantity } }
    return withStockAdjustment(draft, toStockAdjustment(subject, type, amount, new Date()))
  }, variation)
}

const ten = toVariationDraft(aVariation({ stock_quantity: 10 }))

test('what others sell is taken off no stock that the form has stopped tracking', () => {
  const untracked = withTracking(ten, false)
  expect(withChangeElsewhere(untracked, -1)).toEqual(untracked)
})

test.each([
  { why: 'untouched, it is not sent', draft: ten },
  {
    why: 'receipts and losses are differences',
    draft: adjusted(ten, ['received', 5], ['theft', 1]),
    moves: [5, -1],
  },
  {
    why: 'a count ends what came before',
    draft: adjusted(ten, ['received', 5], ['recount', 6], ['loss', 1]),
    moves: ['= 6', -1],
  },
  { why: 'untracked, it is not sent', draft: withTracking(adjusted(ten, ['received', 5]), false) },
  {
    why: 'tracking begins with a count',
    draft: withTracking({ ...ten, track_stock: false }, true),
    count: 10,
  },
])('the stock of a stored variation: $why', ({ draft, moves, count }) => {
  const input = toVariationInput(draft)
  expect(input.stock_quantity).toBe(count)
  expect(input.stock_moves?.map((move) => ('by' in move ? move.by : `= ${move.counted}`))).toEqual(moves)
  expect(haveVariationsChanged([ten], [draft])).toBe(draft !== ten)
})

test.each([
  { why: 'one that the device does not know stays', stored: undefined, typed: '', saved: undefined },
  { why: 'a cleared one is stored as none', stored: '2027-01-05', typed: '', saved: null },
  { why: 'a month alone is enough', stored: undefined, typed: '2027-06', saved: '2027-06' },
  { why: 'the day may come first', stored: undefined, typed: '5.1.2027', saved: '2027-01-05' },
  { why: 'a year may be short', stored: undefined, typed: '20/11/26', saved: '2026-11-20' },
  { why: 'a month as packages have it', stored: undefined, typed: '06/27', saved: '2027-06' },
  { why: 'it may be digits alone', stored: undefined, typed: '20102026', saved: '2026-10-20' },
  { why: 'what is no date stays as typed', stored: undefined, typed: '31/13/2026', saved: '31/13/2026' },
])('the expiry date: $why', ({ stored, typed, saved }) => {
  const base = { ...ten, expiry_date: stored }
  expect(buildVariation(base, { ...toVariationForm(base), expiry: typed }, []).expiry_date).toBe(saved)
})

test('fields refuse the keystrokes that do not fit them', () => {
  const accepted = (filter: typeof filterCents, ...texts: string[]) =>
    texts.filter((text) => filter(text, 'before') === text)
  expect(accepted(filterCents, '12.345', '2.500', '2.5000', '1.2.3', '-1', '12.', '.5', '1,500', '')).toEqual(
    ['2.500', '12.', '.5', '1,500', ''],
  )
  expect(accepted(filterExpiry, '2027-0', '2027-01-055', 'soon')).toEqual(['2027-0'])
  expect(filterCents('833.333', '833.3333')).toBe('833.333')
})

describe.each(['online', 'offline'])('%s, while another register sells 2 of ten', (network) => {
  test.each([
    { typed: ['received', 5], shown: 15, stock: 13 },
    { typed: ['recount', 6], shown: 6, stock: 4 },
  ] as const)('$typed ends at $stock', async ({ typed, shown, stock }) => {
    const shop = await signInToShop()
    const { locationId: location_id, userId } = shop
    const item_id = await shop.add('pos_items', { name: 'Soda', location_id })
    const id = await shop.add('pos_variations', { item_id, location_id, price: 500, stock_quantity: 10 })
    await shop.loadCatalog()
    const readRow = async () => (await findLocalItem(item_id))!.variations![0]!
    const draft = adjusted({ ...toVariationDraft(await readRow()), price: 600 }, [...typed])

    const sale = { p_variation_id: id, p_movement_type: 'sale_deduction', p_quantity_delta: -2 }
    await shop.client
      .rpc('record_inventory_movement', { ...sale, p_client_movement_id: randomUUID() })
      .throwOnError()
    if (network === 'offline') goOffline()
    const stockMoves = toVariationInput(draft).stock_moves!.map((move) => ({ ...move, variationId: id }))
    const save = () =>
      updateItem(item_id, { ...anItemEdit({}, { edited: [{ id, price: 600 }] }), stockMoves })
    await save()
    // As after a failure half-way.
    await save()
    if (network === 'offline') {
      expect((await readRow()).stock_quantity).toBe(shown)
      jest.restoreAllMocks()
      reportNetworkState({ isConnected: true, isInternetReachable: true })
      await syncAndCatchUp(userId)
    }

    // The goods are sent on their own.
    const right = { stock_quantity: stock, price: 600 }
    await until(async () => (await shop.read('pos_variations', right)).length > 0)
    expect(await readRow()).toMatchObject(right)
  })
})
