import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import {
  getCurrentUserId,
  getRecordById,
  insertRecord,
  queryRecords,
  updateRecord,
} from '@/services/platform/database/records'
import { isDeviceOnline } from '@/services/platform/online'
import { readAllPages } from '@/services/platform/paged-read'
import { supabase } from '@/services/platform/supabase'
import type { Unit } from '@/types/catalog'
import type { Database } from '@/types/database'

import type { Edit } from '@/utils/changes'

import { trySendEdit } from './accepted-changes'
import { cacheRows, fromLocalRows, generateUUID, isValidUUID } from '@/services/domain/shared/catalog-copies'

type UnitTable = Database['public']['Tables']['pos_units']
type UnitEdit = Edit<UnitTable['Update']>

/** On this device every unit has an owner, even a shared one, which has none on the backend. */
export async function cacheUnits(units: readonly Unit[]): Promise<boolean> {
  const userId = (await getCurrentUserId()) ?? 'system'
  const copies = units.map((unit) => ({
    ...unit,
    user_id: unit.user_id ?? userId,
    precision: unit.precision ?? 3,
  }))
  const listed = copies
    .filter((unit) => unit.is_system)
    .map((unit) => ({ ...unit, category: unit.category || 'general' }))
  return (await cacheRows('pos_units', copies)) && cacheRows('system_units', listed)
}

// Reading

async function fetchUnits(userId?: string | null): Promise<Unit[] | null> {
  const { data, error } = await readAllPages(() => {
    const units = supabase.from('pos_units').select('*').eq('is_active', true)
    // As JSON text the id is quoted: nothing in it can change the filter.
    const visible = userId
      ? units.or(`user_id.is.null,user_id.eq.${JSON.stringify(userId)}`)
      : units.is('user_id', null)
    return visible.order('category').order('name')
  })
  if (error) console.error('Error fetching units from Supabase:', error)
  else await cacheUnits(data)
  return data
}

async function readLocalUnits(userId?: string | null): Promise<Unit[]> {
  const rows = userId
    ? await queryRecords('pos_units', 'is_active = 1 AND (is_system = 1 OR user_id = ?)', [userId])
    : await queryRecords('pos_units', 'is_active = 1 AND is_system = 1')
  if (rows.length > 0) return fromLocalRows('pos_units', rows)
  console.log('No units found in local database, checking system units table')
  const listed = await queryRecords<Unit>('system_units')
  return listed.map((unit) => ({ ...unit, is_system: true, is_active: true, user_id: userId || 'system' }))
}

/** The active units of the user and those of everybody. Never throws. */
export async function getUnits(userId?: string | null): Promise<Unit[]> {
  try {
    const isOnline = await isDeviceOnline()
    const fetched = isOnline ? await fetchUnits(userId) : null
    if (fetched) return fetched
    console.log(
      isOnline ? 'Falling back to local units database' : 'Offline mode: fetching units from local database',
    )
    return await readLocalUnits(userId)
  } catch (error) {
    console.error('Error fetching units from local database:', error)
    return []
  }
}

// Writing

export type NewUnit = UnitTable['Insert'] & { id: string }

export function toNewUnit(fields: UnitTable['Insert']): NewUnit {
  const now = new Date().toISOString()
  return {
    ...fields,
    id: fields.id && isValidUUID(fields.id) ? fields.id : generateUUID(),
    location_id: fields.location_id || getCurrentLocationId(),
    created_at: now,
    updated_at: now,
  }
}

export async function sendNewUnit(unit: NewUnit) {
  const answer = await supabase.from('pos_units').insert(unit).select().single()
  if (answer.data) await cacheUnits([answer.data])
  return answer
}

/** It reaches the backend through the outbox. */
export async function saveNewUnit(unit: NewUnit): Promise<Unit> {
  const saved = await insertRecord('pos_units', { is_active: true, ...unit })
  if (!saved) throw new Error('Failed to create unit: database error')
  return saved as Unit
}

/** In one request. */
export async function createUnits(fields: readonly UnitTable['Insert'][]): Promise<Unit[]> {
  console.log('[POS Service] Creating units:', fields)
  const isOnline = await isDeviceOnline()
  const units = fields.map(toNewUnit)
  if (isOnline) {
    const { data, error } = await supabase.from('pos_units').insert(units).select()
    if (data) {
      await cacheUnits(data)
      return data
    }
    console.error('[POS Service] Error creating units in Supabase:', error)
  }
  console.log(
    isOnline
      ? 'Saving units to local database after Supabase failure'
      : 'Offline mode: saving units to local database only',
  )
  const saved: Unit[] = []
  for (const unit of units) saved.push(await saveNewUnit(unit))
  return saved
}

export const createUnit = async (fields: UnitTable['Insert']): Promise<Unit> =>
  (await createUnits([fields]))[0]!

/** The backend lets nobody change a shared unit. */
const isShared = async (id: string) =>
  Boolean((await supabase.from('pos_units').select('id').eq('id', id).is('user_id', null).maybeSingle()).data)

/** Tries the backend even if the device seems offline. If that fails, saves the change here, to be sent later. */
export async function updateUnit(id: string, edit: UnitEdit): Promise<Unit> {
  const sent = (await isShared(id)) ? null : await trySendEdit('pos_units', id, edit)
  if (sent) return sent
  const changes = { ...edit.changed, updated_at: new Date().toISOString() }
  const saved = await updateRecord('pos_units', id, changes, edit.loaded)
  if (!saved) throw new Error('Failed to update unit in both local DB and Supabase.')
  const row = (await getRecordById('pos_units', id)) ?? saved
  return fromLocalRows<Unit>('pos_units', [row])[0]!
}
