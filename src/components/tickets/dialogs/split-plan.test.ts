/*
 * Checks the split arithmetic without rendering: stepping a quantity within its limits, and
 * sharing totals between the two sides.
 */
import { planSplit, stepMove } from './split-plan'

const aLine = (id: string, quantity: number, total_price: number) => ({
  id,
  quantity,
  total_price,
  item_name: id,
  item_id: null,
  variation_id: null,
  variation_name: null,
  note: null,
})

// Without the limits, 2 + 1 would give 3 of 2.5, and 0.5 - 1 would give -0.5.
test.each([
  { why: 'the last step reaches a fraction', quantity: 2.5, move: 2, by: 1, next: 2.5 },
  { why: 'a step back leaves no long tail', quantity: 2.3, move: 2.3, by: -1, next: 1.3 },
  { why: 'never below nothing', quantity: 2.5, move: 0.5, by: -1, next: 0 },
] as const)('stepMove: $why', ({ quantity, move, by, next }) => {
  expect(stepMove({ line: aLine('rice', quantity, 10), move, keep: quantity - move }, by)).toBe(next)
})

test('each side is worth its share of the agreed totals; a line without units counts for nothing', () => {
  // Soda is worth 10 a unit, so 10 moves and 10 + 5 stays. The line with quantity 0 adds neither
  // its 7 nor a unit.
  const plan = planSplit([aLine('soda', 2, 20), aLine('none', 0, 7), aLine('tea', 1, 5)], { soda: 1 })
  expect(plan).toMatchObject({
    moves: [{ id: 'soda', quantity: 1 }],
    moved: { count: 1, value: 10 },
    staying: { count: 2, value: 15 },
  })
})
