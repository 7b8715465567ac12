import { randomUUID } from '@/services/platform/device/random'
import type { ModifierGroup, ModifierGroupType } from '@/types/modifier'
import { parseAmount } from '@/utils/amount'

export interface GroupForm {
  name: string
  type: ModifierGroupType
  isRequired: boolean
  mode: 'single' | 'multiple'
  /** 0: no limit. */
  maximum: number
  /** Prices as typed. The form itself uses "id" for its rows. */
  options: { optionId: string; name: string; price: string }[]
}

export const MOST_SELECTIONS = 20
export const newOption = () => ({ optionId: randomUUID(), name: '', price: '' })

export const toGroupForm = (group?: ModifierGroup | null): GroupForm => ({
  name: group?.name ?? '',
  type: group?.type ?? 'addon',
  isRequired: group?.is_required ?? false,
  mode: group?.max_selection === 1 ? 'single' : 'multiple',
  maximum: group?.max_selection ?? 0,
  options: group?.options.length
    ? group.options.map(({ id, name, price }) => ({ optionId: id, name, price: String(price ?? 0) }))
    : [newOption()],
})

/** Options without a name are dropped; one without a price is free. */
export const toGroupRecord = ({ name, type, isRequired, mode, maximum, options }: GroupForm) => ({
  name: name.trim(),
  type,
  min_selection: isRequired ? 1 : 0,
  max_selection: mode === 'single' ? 1 : maximum || null,
  is_required: isRequired,
  options: options
    .filter((option) => option.name.trim())
    .map((option, sort_order) => ({
      id: option.optionId,
      name: option.name.trim(),
      price: parseAmount(option.price) ?? 0,
      sort_order,
    })),
})

/** Why the form cannot be saved yet; null when it can. */
export function findLack({ name, options }: { name: string; options: { name: string }[] }): string | null {
  if (!name.trim()) return 'Enter a group name.'
  return options.some((option) => option.name.trim()) ? null : 'Name at least one option.'
}

/** Refuses a key that leads to no price. Three decimals pass: the form asks whether they are thousands. */
export const keepPrice = (typed: string, previous: string): string =>
  /^-?[\d,]*(\.\d{0,3})?$/.test(typed) ? typed : previous

export const stepPrice = (price: string, direction: -1 | 1): string =>
  Math.max((parseAmount(price) ?? 0) + direction * 0.5, 0).toFixed(2)

export function selectionRuleOf({ max_selection: most }: Pick<ModifierGroup, 'max_selection'>): string {
  if (most === 1) return 'Pick one'
  return most && most > 1 ? `Pick up to ${most}` : 'Pick any'
}
