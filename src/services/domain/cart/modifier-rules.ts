import type { CartLineModifier } from '@/types/cart'
import type { ModifierGroup } from '@/types/modifier'

/** By group, the ids of its chosen options in the order of choosing. */
export type ModifierSelection = Readonly<Record<string, readonly string[]>>

type Limits = Pick<ModifierGroup, 'min_selection' | 'max_selection' | 'is_required'>

/** Null: no limit. */
export const groupMax = ({ max_selection }: Limits): number | null => max_selection || null

export const groupRequiredMin = ({ is_required, min_selection }: Limits): number =>
  Math.max(is_required ? 1 : 0, min_selection ?? 0)

export const isSingleChoice = (group: Limits): boolean => groupMax(group) === 1

/** "Choose up to 3 · Required" */
export function groupRuleLabel(group: Limits, words = { one: 'Choose one', upTo: 'Choose up to' }): string {
  const max = groupMax(group)
  const count = max === null ? 'Choose any' : max === 1 ? words.one : `${words.upTo} ${max}`
  return `${count} · ${groupRequiredMin(group) > 0 ? 'Required' : 'Optional'}`
}

/** The group's chosen options that still exist. One that was withdrawn since does not count towards any limit. */
const chosenIn = ({ id, options }: ModifierGroup, selection: ModifierSelection): string[] =>
  (selection[id] ?? []).filter((optionId) => options.some((option) => option.id === optionId))

/** The very same selection when the group has no room for the option. */
export function toggleOption(
  selection: ModifierSelection,
  group: ModifierGroup,
  optionId: string,
): ModifierSelection {
  const chosen = chosenIn(group, selection)
  const withChosen = (ids: string[]) => ({ ...selection, [group.id]: ids })
  if (isSingleChoice(group)) return withChosen(chosen.includes(optionId) ? [] : [optionId])
  if (chosen.includes(optionId)) return withChosen(chosen.filter((id) => id !== optionId))
  return chosen.length >= (groupMax(group) ?? Infinity) ? selection : withChosen([...chosen, optionId])
}

/** The first group that lacks an answer. Nothing goes into the cart while there is one. */
export const findUnmetGroup = (
  groups: ModifierGroup[],
  selection: ModifierSelection,
): ModifierGroup | undefined =>
  groups.find((group) => chosenIn(group, selection).length < groupRequiredMin(group))

/** All default options, even beyond the group's limit: only the cashier's choices are limited. */
export const defaultSelection = (groups: ModifierGroup[]): ModifierSelection =>
  Object.fromEntries(
    groups.map(({ id, options }) => [
      id,
      options.filter(({ is_default }) => is_default).map((option) => option.id),
    ]),
  )

export function selectionOfLine(modifiers: CartLineModifier[]): ModifierSelection {
  const selection: Record<string, string[]> = {}
  for (const { group_id, option_id } of modifiers) (selection[group_id] ??= []).push(option_id)
  return selection
}

/** What the cart is handed: groups in their order, options in the order of choosing. */
export const chosenModifiers = (groups: ModifierGroup[], selection: ModifierSelection): CartLineModifier[] =>
  groups.flatMap((group) =>
    chosenIn(group, selection).map((optionId) => {
      const { name, price } = group.options.find(({ id }) => id === optionId)!
      return {
        option_id: optionId,
        group_id: group.id,
        group_name: group.name,
        type: group.type,
        name,
        price,
        quantity: 1,
      }
    }),
  )
