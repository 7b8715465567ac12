import { DEFAULT_PRECISION } from '@/components/units/precision'
import type { Unit } from '@/types/catalog'

export interface UnitRow {
  id: string
  name: string
  abbreviation: string
  precision: number
}

export const toUnitRow = ({ id, name, abbreviation, precision }: Pick<Unit, keyof UnitRow>): UnitRow => ({
  id,
  name,
  abbreviation: abbreviation || name.slice(0, 3).toLowerCase() || 'unit',
  precision: precision ?? DEFAULT_PRECISION,
})
