import { contradictsSlips, listAddedQuantities, TicketUpdateService } from './line-comparison'

const cheese = { option_id: 'cheese', quantity: 1 }
const bacon = { option_id: 'bacon', quantity: 1 }

const line = (item_id: string, quantity: number, over: object = {}) => ({
  item_id,
  variation_id: 'regular',
  quantity,
  price_per_unit: 5,
  total_price: 5 * quantity,
  ...over,
})
const burger = (quantity: number, ...modifiers: object[]) => line('burger', quantity, { modifiers })
const rare = (quantity: number) => line('burger', quantity, { note: 'rare' })
const soda = line('soda', 1)

test.each([
  { why: 'nothing was saved', saved: [], now: [soda], added: [soda] },
  {
    why: 'one more, and another item',
    saved: [burger(2)],
    now: [burger(3), soda],
    added: [soda],
    updated: [burger(1)],
  },
  { why: 'fewer', saved: [burger(3)], now: [burger(1)] },
  { why: 'a line has gone', saved: [burger(1), soda], now: [burger(1)], removed: [soda] },
  {
    why: 'the same item with an option',
    saved: [burger(1)],
    now: [burger(1), burger(1, cheese)],
    added: [burger(1, cheese)],
  },
  {
    why: 'plain and with cheese, as before',
    saved: [burger(3), burger(1, cheese)],
    now: [burger(3), burger(1, cheese)],
  },
  {
    why: 'an option twice',
    saved: [burger(1, cheese)],
    now: [burger(1, { ...cheese, quantity: 2 })],
    added: [burger(1, { ...cheese, quantity: 2 })],
    removed: [burger(1, cheese)],
  },
  {
    why: 'options in another order, stored as text',
    saved: [line('burger', 1, { modifiers: JSON.stringify([bacon, cheese]) })],
    now: [burger(1, cheese, bacon)],
  },
  {
    why: 'equal lines are summed',
    saved: [burger(1), burger(1)],
    now: [burger(2), burger(2)],
    updated: [burger(2)],
  },
  { why: 'only the note has changed', saved: [burger(2)], now: [rare(2)] },
  { why: 'the extra one has the note', saved: [burger(1)], now: [rare(1), burger(1)], updated: [rare(1)] },
  {
    why: 'the extra one has no note',
    saved: [burger(1), rare(1)],
    now: [burger(2), rare(1)],
    updated: [burger(1)],
  },
])('compareTicketItems: $why', ({ saved, now, added = [], updated = [], removed = [] }) => {
  const { addedItems, updatedItems, removedItems } = TicketUpdateService.compareTicketItems(saved, now)
  expect([addedItems, updatedItems, removedItems]).toEqual([added, updated, removed])
})

test('fractions add up exactly', () => {
  expect(listAddedQuantities([burger(0.3)], [burger(0.1), burger(0.2)])).toEqual([])
  expect(listAddedQuantities([burger(0.1)], [burger(0.3)])).toMatchObject([{ quantity: 0.2 }])
})

test.each([
  { why: 'nothing has changed', saved: [burger(2), soda], now: [soda, burger(2)], isSo: false },
  { why: 'one more', saved: [burger(2)], now: [burger(3), rare(1)], isSo: false },
  { why: 'a note was added', saved: [burger(2)], now: [rare(2)], isSo: true },
  { why: 'a note was taken back', saved: [rare(1)], now: [burger(1)], isSo: true },
  { why: 'fewer', saved: [burger(3)], now: [burger(2), soda], isSo: true },
  { why: 'a dish has gone', saved: [burger(1), soda], now: [soda], isSo: true },
  { why: 'what has gone was served', saved: [{ ...soda, status: 'completed' }], now: [], isSo: false },
])('what the kitchen has on paper is no longer so: $why', ({ saved, now, isSo }) => {
  expect(contradictsSlips(saved, now)).toBe(isSo)
})
