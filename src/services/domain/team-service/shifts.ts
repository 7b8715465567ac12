/*
 * Keeps track of the shift a member is working and tells which one the rota has for today.
 * Finding, starting and ending a shift also update currentShiftLog in the Operator that is passed
 * in. Starting first looks for an open log, on the device and then on the backend. Each backend
 * step tries a procedure and falls back to the tables when that gives no result or fails. Lookups
 * log their errors and return null, while starting and ending go through logFailure.
 */
import { format } from 'date-fns/format'

import { backendNow } from '@/services/platform/backend-clock'
import { supabase } from '@/services/platform/supabase'
import type { Shift, ShiftLog } from '@/types/team'
import { logFailure } from '@/utils/errors'
import { getBusinessDayMoment } from '@/utils/report-day'

import { getCurrentLocationId } from '../location-fallback-service'
import { findOpenShiftLog } from './session-copies'
import { hoursWorked } from './hours'
import type { Operator } from './operator'
import { askBriefly } from './patience'

/**
 * Joins the shift to its log, because name and colour are read from pos_shifts. Reads with this
 * selection go through toShiftLog, which moves the two up into the log.
 */
const withShift = '*, shift:pos_shifts(id, name, color, start_time, end_time)'

type Joined = Omit<ShiftLog, 'shift_name' | 'shift_color'> & { shift: Pick<Shift, 'name' | 'color'> | null }

/**
 * A log without a shift gets undefined for both name and colour.
 */
const toShiftLog = ({ shift, ...log }: Joined): ShiftLog => ({
  ...log,
  shift_name: shift?.name,
  shift_color: shift?.color,
})

// The open shift log

const findOnDevice = async ({ currentSession }: Operator, memberId: string): Promise<ShiftLog | null> =>
  currentSession?.team_member_id === memberId ? findOpenShiftLog(currentSession.id) : null

/**
 * The procedure's error is not looked at: a failed call and an empty answer both lead on to the
 * table. Only a failure there throws.
 */
async function findOnBackend(memberId: string): Promise<ShiftLog | null> {
  const { data: answer } = await supabase.rpc('get_active_shift_log', { p_team_member_id: memberId })
  const [active] = answer ?? []
  if (active) {
    // Both times are set to the clock-in, and the member's id is taken from the argument, whatever
    // the procedure returned for them.
    const times = { created_at: active.clock_in_time, updated_at: active.clock_in_time }
    return { ...active, ...times, team_member_id: memberId } as ShiftLog
  }
  // If several logs are open, the one with the latest clock-in is taken. The limit also keeps
  // maybeSingle from failing on more than one row.
  const { data } = await supabase
    .from('shift_logs')
    .select(withShift)
    .match({ team_member_id: memberId, status: 'active' })
    .is('clock_out_time', null)
    .order('clock_in_time', { ascending: false })
    .limit(1)
    .maybeSingle()
    .throwOnError()
  return data && toShiftLog(data)
}

/** The member's open shift log, to which their sales belong. A sale may be waiting for the answer. */
export async function getActiveShiftLog(operator: Operator, memberId: string): Promise<ShiftLog | null> {
  try {
    // The device can answer only for the member of the current session, and then no request is
    // made. The backend gets the short time limit of askBriefly, as a sale may be held up by this.
    operator.currentShiftLog =
      (await findOnDevice(operator, memberId)) ??
      (await askBriefly('Active shift log lookup', () => findOnBackend(memberId)))
    return operator.currentShiftLog
  } catch (error) {
    console.error('[TeamService] Error getting active shift log:', error)
    // To the caller this looks the same as having no open log. The operator keeps the log it had,
    // because the assignment above was not reached.
    return null
  }
}

// Shifts without a clock session: backend only

const readShiftLog = async (id: string): Promise<ShiftLog> =>
  toShiftLog((await supabase.from('shift_logs').select(withShift).eq('id', id).single().throwOnError()).data)

/** The member's open shift log, or a new one. */
export const startShift = (
  operator: Operator,
  memberId: string,
  requestedLocationId?: string | null,
  shiftId: string | null = null,
  notes: string | null = null,
): Promise<ShiftLog> =>
  logFailure('[TeamService] Error starting shift:', async () => {
    // Looked for first, so that pressing start twice gives the same log; the location, shift and
    // notes of the second call are then ignored.
    const open = await getActiveShiftLog(operator, memberId)
    if (open) {
      console.log('[TeamService] Team member already has active shift:', open.id)
      return open
    }
    const locationId = requestedLocationId || getCurrentLocationId()
    const { data: startedId, error } = await supabase.rpc('start_shift', {
      p_team_member_id: memberId,
      p_location_id: locationId,
      p_shift_id: shiftId,
      p_notes: notes,
    })
    // Not thrown, because without an id from the procedure the log is inserted directly below.
    if (error) console.error('[TeamService] start_shift RPC failed:', error)
    // The procedure returns just an id, so the log is read again to get the shift's name and
    // colour.
    operator.currentShiftLog = startedId
      ? await readShiftLog(startedId)
      : await insertShiftLog({ team_member_id: memberId, location_id: locationId, shift_id: shiftId, notes })
    return operator.currentShiftLog
  })

async function insertShiftLog(
  fields: Pick<ShiftLog, 'team_member_id' | 'location_id' | 'shift_id' | 'notes'>,
): Promise<ShiftLog> {
  // The start comes from backendNow, like the end in completeShiftLog, so that a shift written by
  // this fallback is measured by one clock.
  const row = { ...fields, clock_in_time: backendNow().toISOString(), status: 'active' }
  const { data } = await supabase.from('shift_logs').insert(row).select(withShift).single().throwOnError()
  return toShiftLog(data)
}

export const endShift = (operator: Operator, shiftLogId: string): Promise<ShiftLog> =>
  logFailure('[TeamService] Error ending shift:', async () => {
    const { error } = await supabase.rpc('end_shift', { p_shift_log_id: shiftLogId })
    if (error) {
      console.error('[TeamService] end_shift RPC failed:', error)
      // The log is read first because its hours are counted from the stored clock-in.
      await completeShiftLog(await readShiftLog(shiftLogId))
    }
    // Read again after either way of ending, so that the caller gets the times and hours as the
    // backend stored them.
    const ended = await readShiftLog(shiftLogId)
    // Cleared last: if ending or reading fails, the operator still has the open log.
    operator.currentShiftLog = null
    return ended
  })

async function completeShiftLog({ id, clock_in_time }: ShiftLog): Promise<void> {
  const time = backendNow().toISOString()
  // One moment serves as clock-out, as time of the update and as the end of the hours, so the
  // three agree.
  const row = {
    clock_out_time: time,
    updated_at: time,
    actual_hours: hoursWorked(clock_in_time, time),
    status: 'completed',
  }
  await supabase.from('shift_logs').update(row).eq('id', id).throwOnError()
}

// The rota

export interface AssignedShift {
  shift_id: string
  shift_name: string
  shift_color: string | null
  start_time: string | null
  end_time: string | null
  is_overnight: boolean
  /**
   * Where the shift belongs, which may differ from the location in the request. Null if it is
   * bound to none.
   */
  location_id: string | null
  location_name: string | null
}

async function findCutoff(locationId: string | null): Promise<string | null> {
  if (!locationId) return null
  const locations = supabase.from('pos_locations').select('report_day_cutoff').eq('id', locationId)
  // A failed lookup is treated like a location without a cutoff, so the rota can still be read.
  return (await locations.maybeSingle()).data?.report_day_cutoff ?? null
}

/** The member's shift on the current business day. */
export async function getAssignedShiftForToday(
  memberId: string,
  requestedLocationId?: string | null,
): Promise<AssignedShift | null> {
  const locationId = requestedLocationId || getCurrentLocationId()
  try {
    const { data: answer } = await supabase.rpc('get_assigned_shift_for_today', {
      p_team_member_id: memberId,
      p_location_id: locationId,
    })
    // No row is not yet a no: the assignments are searched as well, just as after a failed call.
    if (answer?.[0]) return answer[0] as AssignedShift

    // Weekday and date below both come from this moment and not from the plain time, so that they
    // describe the same business day. On a Monday getDay() gives 1, and the filter takes
    // assignments for weekday 1 or for no particular weekday. Of those already in effect, the one
    // created last wins.
    const today = getBusinessDayMoment(backendNow(), await findCutoff(locationId))
    const { data: assignment } = await supabase
      .from('shift_assignments')
      .select('shift:pos_shifts(*, location:pos_locations(name))')
      .match({ team_member_id: memberId, is_active: true })
      .or(`day_of_week.is.null,day_of_week.eq.${today.getDay()}`)
      .lte('effective_from', format(today, 'yyyy-MM-dd'))
      .order('created_at', { ascending: false })
      .limit(1)
      .maybeSingle()
      .throwOnError()
    // Covers both a member without an assignment and an assignment whose shift did not come with
    // it.
    if (!assignment?.shift) return null
    const { id, name, color, location, ...shift } = assignment.shift
    return {
      shift_id: id,
      shift_name: name,
      shift_color: color,
      start_time: shift.start_time,
      end_time: shift.end_time,
      is_overnight: shift.is_overnight,
      location_id: shift.location_id,
      location_name: location?.name ?? null,
    }
  } catch (error) {
    console.error('[TeamService] Error getting assigned shift for today:', error)
    // An error and a day without a shift look alike to the caller; only the log tells them apart.
    return null
  }
}
