import '@test/register-settings'

import { buildTrackedCartStockRequirements, assertSufficientLocalVariationStock } from './stock'

const line = (over: object = {}) => ({
  item_id: 'soda',
  variation_id: 'small',
  name: 'Soda',
  quantity: 1,
  ...over,
})

test('lines of one variation are one requirement, under the name of the first', () => {
  const lines = [line({ quantity: 2 }), line({ variation_id: 'big' }), line({ name: 'Cola', quantity: 3 })]
  expect(buildTrackedCartStockRequirements(lines)).toEqual([
    { variationId: 'small', quantity: 5, itemName: 'Soda' },
    { variationId: 'big', quantity: 1, itemName: 'Soda' },
  ])
})

test.each([
  { flags: {}, isTracked: true },
  { flags: { track_stock: null, trackStock: 1 }, isTracked: true },
  { flags: { track_stock: false }, isTracked: false },
  { flags: { itemTrackStock: 'false' }, isTracked: false },
  { flags: { variation_track_stock: '0' }, isTracked: false },
  { flags: { variationInfo: { track_stock: 0 } }, isTracked: false },
  { flags: { item: { trackStock: false } }, isTracked: false },
  { flags: { variation_id: undefined, variationId: 'small' }, isTracked: true },
  { flags: { variation_id: undefined }, isTracked: false },
])('a line with $flags needs stock: $isTracked', ({ flags, isTracked }) => {
  expect(buildTrackedCartStockRequirements([line(flags)])).toHaveLength(isTracked ? 1 : 0)
})

test('what this device does not know is not sold', async () => {
  await expect(assertSufficientLocalVariationStock([line({ name: '' })])).rejects.toThrow(
    'Cannot confirm stock for this item. Please refresh inventory and try again.',
  )
})
