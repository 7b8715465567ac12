import { SYSTEM_UNITS, type SystemUnit } from '@/services/domain/pos-service/system-units'
import type { Unit } from '@/types/catalog'

type Names = Pick<Unit, 'name' | 'abbreviation'>

const isSame = (existing: string | undefined, wanted: string) =>
  existing?.toLowerCase() === wanted.toLowerCase()

/** Only names count: "t" may stand for a tin here and a tonne there. */
export const listMissingStandardUnits = (existing: readonly Names[]): SystemUnit[] =>
  SYSTEM_UNITS.filter(({ name }) => !existing.some((unit) => isSame(unit.name, name)))

/** The name that is taken, else the abbreviation, as it is stored. */
export const findDuplicate = (existing: readonly Names[], { name, abbreviation }: Names): string | null =>
  existing.find((unit) => isSame(unit.name, name))?.name ??
  existing.find((unit) => isSame(unit.abbreviation, abbreviation))?.abbreviation ??
  null
