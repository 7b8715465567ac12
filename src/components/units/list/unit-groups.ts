import type { Unit } from '@/types/catalog'

/** A stored unit, or one of the standard list. */
export type ListedUnit = Pick<Unit, 'name' | 'abbreviation' | 'category'> & { id?: string }

export interface UnitGroup<Row> {
  category: string
  units: Row[]
}

export const unitLabel = ({ name, abbreviation }: ListedUnit): string =>
  abbreviation ? `${name} (${abbreviation})` : name

/** Blanks count, since "sq m" and "fl oz" have them; blanks alone search nothing. */
export function searchUnits<Row extends ListedUnit>(units: readonly Row[], typed: string): readonly Row[] {
  if (!typed.trim()) return units
  const has = (text?: string) => text?.toLowerCase().includes(typed.toLowerCase())
  return units.filter(({ name, abbreviation }) => has(name) || has(abbreviation))
}

function byCategory<Row extends ListedUnit>(units: readonly Row[], fallback: string): UnitGroup<Row>[] {
  const categoryOf = (unit: Row): string => unit.category || fallback
  return [...new Set(units.map(categoryOf))].map((category) => ({
    category,
    units: units.filter((unit) => categoryOf(unit) === category),
  }))
}

/** Categories that are not named stand at the "*", by alphabet. */
const inOrder =
  (order: string[]) =>
  <Row extends ListedUnit>(units: readonly Row[]): UnitGroup<Row>[] => {
    const rank = ({ category }: UnitGroup<Row>) => order.indexOf(order.includes(category) ? category : '*')
    return byCategory(units, 'Other').sort(
      (a, b) => rank(a) - rank(b) || a.category.localeCompare(b.category),
    )
  }

export const groupStandardUnits = inOrder(['Weight', 'Volume', 'Length', 'Area', 'Count', 'Other', '*'])

export const groupOwnUnits = inOrder(['Count', '*', 'Custom'])

/** Small letters sort behind capitals: units without a category come last. */
export function groupAlphabetically<Row extends ListedUnit>(units: readonly Row[]): UnitGroup<Row>[] {
  const byName = [...units].sort((a, b) => a.name.localeCompare(b.name))
  return byCategory(byName, 'other').sort((a, b) => (a.category < b.category ? -1 : 1))
}
