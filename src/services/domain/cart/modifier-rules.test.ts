import type { ModifierGroup } from '@/types/modifier'

import { aGroup, anOption } from '@test/modifiers'
import {
  chosenModifiers,
  defaultSelection,
  findUnmetGroup,
  groupRuleLabel,
  selectionOfLine,
  toggleOption,
  type ModifierSelection,
} from './modifier-rules'

const options = ['A', 'B', 'C'].map((name) => anOption(name))
const sauce = (over: Partial<ModifierGroup> = {}) => aGroup('Sauce', options, over)

const tap = (group: ModifierGroup, taps: string, start: ModifierSelection = {}) =>
  [...taps].reduce((selection, id) => toggleOption(selection, group, id), start)

test.each([
  { why: 'one alone', max: 1, taps: 'AB', chosen: 'B' },
  { why: 'a second tap empties', max: 1, taps: 'ABB', chosen: '' },
  { why: 'no room for a third', max: 2, taps: 'ABC', chosen: 'AB' },
  { why: 'room made by a second tap', max: 2, taps: 'ABCAC', chosen: 'BC' },
  { why: 'no limit', max: null, taps: 'CAB', chosen: 'CAB' },
  { why: '0 is no limit either', max: 0, taps: 'CAB', chosen: 'CAB' },
  { why: 'a withdrawn option takes no room', max: 2, before: ['gone', 'A'], taps: 'B', chosen: 'AB' },
])('tapping $taps with a limit of $max: $why', ({ max, before = [], taps, chosen }) => {
  const group = sauce({ max_selection: max })
  const selection = tap(group, taps, { Sauce: before })
  expect(chosenModifiers([group], selection).map(({ name }) => name)).toEqual([...chosen])
})

test.each([
  { limits: { max_selection: 1, is_required: true }, label: 'Choose one · Required', least: 1 },
  { limits: { max_selection: 3, min_selection: 2 }, label: 'Choose up to 3 · Required', least: 2 },
  { limits: { max_selection: 0 }, label: 'Choose any · Optional', least: 0 },
])('$label needs $least', ({ limits, label, least }) => {
  const group = sauce(limits)
  expect(groupRuleLabel(group)).toBe(label)
  const isMetBy = (count: number) => !findUnmetGroup([group], { Sauce: ['A', 'B', 'C'].slice(0, count) })
  expect(isMetBy(least)).toBe(true)
  if (least > 0) expect(isMetBy(least - 1)).toBe(false)
})

test('a withdrawn option answers no question', () => {
  expect(findUnmetGroup([sauce({ is_required: true })], { Sauce: ['gone'] })?.name).toBe('Sauce')
})

test('defaults are all chosen, and the choice of a single one then replaces them', () => {
  const group = aGroup(
    'Size',
    [...options.slice(0, 2).map((option) => ({ ...option, is_default: true })), options[2]!],
    {
      max_selection: 1,
    },
  )
  const start = defaultSelection([group])
  expect(start).toEqual({ Size: ['A', 'B'] })
  expect(tap(group, 'A', start)).toEqual({ Size: [] })
  expect(tap(group, 'C', start)).toEqual({ Size: ['C'] })
})

test('the cart is handed groups in their order, options in the order of choosing, and gives them back', () => {
  const extras = aGroup('Extras', [anOption('D', { price: 1.5 })], { type: 'modifier' })
  const groups = [sauce(), extras]
  const selection = tap(sauce(), 'CA', tap(extras, 'D'))
  const modifiers = chosenModifiers(groups, selection)
  expect(modifiers.map(({ option_id }) => option_id)).toEqual(['C', 'A', 'D'])
  expect(modifiers[2]).toEqual({
    option_id: 'D',
    group_id: 'Extras',
    group_name: 'Extras',
    type: 'modifier',
    name: 'D',
    price: 1.5,
    quantity: 1,
  })
  expect(selectionOfLine(modifiers)).toEqual(selection)
})
