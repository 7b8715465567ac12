import type { Unit } from '@/types/catalog'

import { logFailure } from '@/utils/errors'
import { createSingleFlight } from '@/utils/single-flight'
import { addUnitCopy, getSystemUnitsFromDB } from './unit-catalog'
import { createUnits, getUnits } from './units'

// The units that a new account starts with

const systemUnitNames = new Set([
  'per item',
  'piece',
  'box',
  'pack',
  'kilogram',
  'gram',
  'liter',
  'milliliter',
  'meter',
  'centimeter',
  'hour',
  'service',
])

/** Never throws. */
export async function initializeUserDefaultUnits(userId: string, locationId?: string | null): Promise<void> {
  try {
    if ((await getUnits(userId)).length > 0) {
      console.log('User already has units initialized')
      return
    }
    const systemUnits = await getSystemUnitsFromDB()
    const wanted = systemUnits.filter(({ name }) => systemUnitNames.has(name.toLowerCase()))
    if (wanted.length === 0) {
      console.log('No system units found to initialize')
      return
    }
    for (const unit of wanted) {
      const added = await addUnitCopy(unit, userId, locationId)
      if (!added.success) console.warn(`Failed to add default unit "${unit.name}":`, added.error)
    }
    console.log(`Successfully initialized ${wanted.length} default units for user ${userId}`)
  } catch (error) {
    console.error('Error in initializeUserDefaultUnits:', error)
  }
}

const defaultUnits = [
  { name: 'Per Item', abbreviation: 'item', category: 'Count', precision: 0 },
  { name: 'Box', abbreviation: 'box', category: 'Count', precision: 0 },
  { name: 'Piece', abbreviation: 'pc', category: 'Count', precision: 0 },
  { name: 'Grams', abbreviation: 'g', category: 'Weight', precision: 2 },
  { name: 'Kilogram', abbreviation: 'kg', category: 'Weight', precision: 3 },
  { name: 'Liter', abbreviation: 'L', category: 'Volume', precision: 3 },
]

async function createMissingDefaults(userId: string): Promise<Unit[]> {
  console.log(`[POS Service] Creating default units for user: ${userId}`)
  const existing = await getUnits(userId)
  if (existing.length > 0) {
    console.log(`[POS Service] User already has ${existing.length} units`)
    return existing
  }
  const own = { is_system: false, is_active: true, user_id: userId }
  const created = await createUnits(defaultUnits.map((unit) => ({ ...unit, ...own })))
  console.log(`[POS Service] Created ${created.length} default units`)
  return created
}

/** A new profile and the start-up may both ask at once, which would create every unit twice. */
const creating = createSingleFlight<Unit[]>()

/** Returns the user's units. Creates the default ones if there are none. */
export function createDefaultUnitsForUser(userId: string): Promise<Unit[]> {
  return creating.run(() => createMissingDefaults(userId), userId)
}

export const initializeDefaultDataForUser = (userId: string) =>
  logFailure('Error initializing default data for user:', async () => {
    const units = await createDefaultUnitsForUser(userId)
    console.log(`Initialized default data: ${units.length} units, 0 categories`)
    return { units, categories: [] }
  })
