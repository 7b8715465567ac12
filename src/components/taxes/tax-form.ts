/*
 * Holds a tax as its form edits it, with converters from the stored row and to the input of the
 * service, and the check to pass before saving.
 */
import type { TaxInput } from '@/services/domain/tax-service'
import type { Tax, TaxCollectionMethod } from '@/types/tax'
import { parseAmount } from '@/utils/amount'

export interface TaxFormValues {
  /**
   * Absent on a tax that has not been stored yet.
   */
  id?: string
  name: string
  /** As typed. */
  rate: string
  applyToAll: boolean
  collectionMethod: TaxCollectionMethod
  itemIds: string[]
}

export const NEW_TAX: TaxFormValues = {
  name: '',
  rate: '',
  applyToAll: true,
  collectionMethod: 'additive',
  itemIds: [],
}

export const toTaxForm = (tax: Tax, itemIds: string[]): TaxFormValues => ({
  id: tax.id,
  name: tax.name,
  rate: String(tax.rate),
  applyToAll: tax.apply_to_all,
  collectionMethod: tax.collection_method,
  itemIds,
})

/**
 * Leaves out the id and passes the name on with its blanks. An unreadable rate becomes 0, which
 * `findProblem` refuses, so ask that first.
 */
export const toTaxInput = ({ id: _, rate, ...rest }: TaxFormValues): TaxInput => ({
  ...rest,
  rate: parseAmount(rate) ?? 0,
})

/** The title and text of the alert that refuses the form; null when it can be saved. */
export function findProblem({ name, rate, applyToAll, itemIds }: TaxFormValues): [string, string] | null {
  // The first problem found is the one told: name, then rate, then items.
  if (!name.trim()) return ['Missing name', 'Please enter a tax name.']
  if ((parseAmount(rate) ?? 0) <= 0) return ['Invalid rate', 'Please enter a valid tax percentage.']
  if (!applyToAll && itemIds.length === 0)
    return ['Select items', 'Choose at least one item to apply this tax.']
  return null
}
