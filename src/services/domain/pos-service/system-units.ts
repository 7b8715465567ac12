import type { Unit, UnitCategory } from '@/types/catalog'

/** A unit that owners can add to their own. */
export interface SystemUnit extends Pick<Unit, 'name' | 'abbreviation'> {
  /** Absent in the list below. */
  id?: string
  category: UnitCategory
  precision: number
  is_system: true
  user_id?: string
}

const unitsOf = (category: UnitCategory, precision: number, units: Record<string, string>): SystemUnit[] =>
  Object.entries(units).map(([name, abbreviation]) => ({
    name,
    abbreviation,
    category,
    precision,
    is_system: true,
  }))

export const SYSTEM_UNITS: SystemUnit[] = [
  ...unitsOf('Count', 0, { 'Per Item': 'item', Piece: 'pc', Box: 'box', Pack: 'pack' }),
  ...unitsOf('Weight', 3, { Kilogram: 'kg', Gram: 'g', Pound: 'lb', Ounce: 'oz', Tonne: 't' }),
  ...unitsOf('Volume', 3, {
    Liter: 'L',
    Milliliter: 'mL',
    Gallon: 'gal',
    Quart: 'qt',
    Pint: 'pt',
    Cup: 'c',
    'Fluid Ounce': 'fl oz',
  }),
  ...unitsOf('Length', 3, { Meter: 'm', Centimeter: 'cm', Millimeter: 'mm', Foot: 'ft', Inch: 'in' }),
  ...unitsOf('Area', 3, {
    'Square Meter': 'sq m',
    'Square Centimeter': 'sq cm',
    'Square Foot': 'sq ft',
    'Square Inch': 'sq in',
    Acre: 'ac',
    Hectare: 'ha',
  }),
  ...unitsOf('Time', 3, { Second: 'sec', Minute: 'min', Hour: 'hr', Day: 'day' }),
]
