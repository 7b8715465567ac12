/*
 * Tries the rule for a discount's value on texts as typed. The comma is the subtle part: '100,5'
 * is 100.5 and too much for a percentage, while '1,500' is 1500.
 */
import { findAmountProblem } from './discount-form'

test.each([
  { type: 'percentage', amount: ' ', problem: 'Amount is required' },
  { type: 'percentage', amount: '0', problem: 'invalid' },
  { type: 'amount', amount: '-5', problem: 'invalid' },
  { type: 'amount', amount: '12abc', problem: 'invalid' },
  { type: 'percentage', amount: '100', problem: null },
  { type: 'percentage', amount: '100,5', problem: 'A percentage cannot be more than 100' },
  { type: 'amount', amount: '1,500', problem: null },
  { type: 'variable_amount', amount: '', problem: null },
] as const)('"$amount" as $type: $problem', ({ problem, ...values }) => {
  // The word 'invalid' stands in for a form's own wording and must come back unchanged.
  expect(findAmountProblem(values, 'invalid')).toBe(problem)
})
