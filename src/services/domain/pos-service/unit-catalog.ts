import { deleteRecord, queryRecords } from '@/services/platform/database/records'
import { isDeviceOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type { Unit } from '@/types/catalog'

import { repeatDeletion } from './accepted-changes'
import { generateUUID } from '@/services/domain/shared/catalog-copies'
import { logFailure, messageOf } from '@/utils/errors'
import { SYSTEM_UNITS, type SystemUnit } from './system-units'
import { cacheUnits, createUnit, getUnits, type NewUnit, saveNewUnit, sendNewUnit, toNewUnit } from './units'

// The system's units, and how an owner takes one of them

const toSystemUnit = (unit: Pick<Unit, 'name' | 'abbreviation'> & Partial<Unit>): SystemUnit => ({
  id: unit.id,
  name: unit.name,
  abbreviation: unit.abbreviation,
  category: unit.category ?? '',
  precision: unit.precision ?? 3,
  is_system: true,
  user_id: '',
})

async function fetchSystemUnits() {
  const { data, error } = await supabase.from('system_units').select('*').order('category').order('name')
  if (error) console.error('Error fetching system units:', error)
  return data ?? []
}

/** The units to pick from: the built-in ones where there are no others. Never throws. */
export async function getSystemUnitsFromDB(): Promise<SystemUnit[]> {
  const listed = (await isDeviceOnline()) ? await fetchSystemUnits() : []
  const units = listed.length > 0 ? listed : await getUnits()
  if (units.length > 0) return units.map(toSystemUnit)
  return SYSTEM_UNITS.map((unit, index) => toSystemUnit({ ...unit, id: `fallback-${index}` }))
}

const sameName = (one: string, other: string) => one.toLowerCase() === other.toLowerCase()

/** The system units that the user does not have yet, by name. Never throws. */
export async function getAvailableSystemUnits(userId: string): Promise<SystemUnit[]> {
  const [systemUnits, units] = await Promise.all([getSystemUnitsFromDB(), getUnits(userId)])
  return systemUnits.filter(({ name }) => !units.some((unit) => sameName(unit.name, name)))
}

/** The owner's own copy: it can be changed without changing anybody else's. */
const toOwnUnit = (unit: SystemUnit, userId: string, locationId?: string | null) =>
  toNewUnit({
    name: unit.name,
    abbreviation: unit.abbreviation,
    category: unit.category || '',
    precision: unit.precision ?? 3,
    is_system: false,
    is_active: true,
    user_id: userId,
    location_id: locationId,
  })

type Addition = { success: true; unit: Unit } | { success: false; error: string }

/** For callers who know that the user has no unit of that name. Offline, the unit waits in the outbox. */
export async function addUnitCopy(
  systemUnit: SystemUnit,
  userId: string,
  locationId?: string | null,
): Promise<Addition> {
  try {
    const unit = toOwnUnit(systemUnit, userId, locationId)
    if (!(await isDeviceOnline())) return { success: true, unit: await saveNewUnit(unit) }
    const { data, error } = await sendNewUnit(unit)
    if (data) return { success: true, unit: data }
    console.error('Error adding system unit to user:', error)
    return { success: false, error: error.message }
  } catch (error) {
    return { success: false, error: messageOf(error, 'Failed to add system unit') }
  }
}

export async function addSystemUnitToUser(
  systemUnit: SystemUnit,
  userId: string,
  locationId?: string | null,
): Promise<Addition> {
  const units = await getUnits(userId)
  if (units.some(({ name }) => sameName(name, systemUnit.name))) {
    return { success: false, error: `Unit "${systemUnit.name}" already exists` }
  }
  return addUnitCopy(systemUnit, userId, locationId)
}

export const addSystemUnitToUserCatalog = (systemUnitId: string, userId: string): Promise<Unit> =>
  logFailure('Error in addSystemUnitToUserCatalog:', async () => {
    const systemUnits = [...(await getUnits()).map(toSystemUnit), ...(await getSystemUnitsFromDB())]
    const systemUnit = systemUnits.find(({ id }) => id === systemUnitId)
    if (!systemUnit) throw new Error(`System unit with ID ${systemUnitId} not found`)
    const { name, abbreviation } = systemUnit
    const isTaken = (await getUnits(userId)).some(
      (unit) => !unit.is_system && unit.name === name && unit.abbreviation === abbreviation,
    )
    if (isTaken) throw new Error(`Unit "${name}" already exists in your catalog`)
    return createUnit(toOwnUnit(systemUnit, userId))
  })

/** Only the user's own. Offline, the removal waits in the outbox. False when it failed. */
export async function removeUnitFromUserCatalog(unitId: string, userId: string): Promise<boolean> {
  const isOnline = await isDeviceOnline()
  if (isOnline) {
    const own = { id: unitId, user_id: userId, is_system: false }
    const { error } = await supabase.from('pos_units').delete().match(own)
    if (error) {
      console.error('Error removing unit from user catalog:', error)
      return false
    }
  }
  const ownHere = 'id = ? AND user_id = ? AND is_system = 0'
  if ((await queryRecords('pos_units', ownHere, [unitId, userId])).length > 0) {
    if (isOnline) await repeatDeletion('pos_units', unitId)
    else if (!(await deleteRecord('pos_units', unitId))) return false
  }
  console.log(`Removed unit ${unitId} from user catalog`)
  return true
}

// Units that belong to everybody: only operators may add them to the backend, unless its rules say otherwise

async function shareSystemUnits(units: NewUnit[]): Promise<boolean> {
  const shared = await supabase.from('pos_units').select('id').is('user_id', null).limit(1)
  if (shared.error) console.error('Error checking global system units:', shared.error)
  if (shared.data?.length) {
    console.log('Global system units already exist in Supabase')
    return true
  }
  const { error } = await supabase.from('pos_units').insert(units)
  if (error) console.error('Error initializing global system units in Supabase:', error)
  else console.log(`Successfully initialized ${units.length} GLOBAL system units in Supabase`)
  return !error
}

export async function initializeGlobalSystemUnits(): Promise<boolean> {
  const now = new Date().toISOString()
  const times = { created_at: now, updated_at: now }
  const units = SYSTEM_UNITS.map((unit) => ({
    ...unit,
    ...times,
    id: generateUUID(),
    user_id: null,
    is_active: true,
  }))
  const areShared = (await isDeviceOnline()) && (await shareSystemUnits(units))
  if ((await queryRecords('pos_units', 'is_system = 1')).length > 0) {
    console.log('Global system units already exist in local database')
    return true
  }
  const areHere = await cacheUnits(units)
  if (areHere) {
    console.log(`Successfully initialized ${units.length} GLOBAL system units in local database`)
  }
  return areHere || areShared
}

export function initializeSystemUnits(): Promise<boolean> {
  console.log('Legacy initializeSystemUnits called - initializing global system units instead')
  return initializeGlobalSystemUnits()
}
