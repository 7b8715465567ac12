/*
 * Starts and ends shifts and reads the rota, each once through the backend's procedures and once
 * with those procedures failing. Both ways must give the same results, so the expectations do not
 * depend on the case. Each test has a new owner with an open shop, one member and one shift named
 * Early.
 */
import { failNext, goOnline, openShop, signInNewOwner } from '@test/owner-session'

import { supabase } from '@/services/platform/supabase'

import { teamService } from './index'

let ownerId: string
let memberId: string
let shiftId: string

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  ownerId = await signInNewOwner()
  openShop()
  memberId = (await teamService.createTeamMember({ preferred_name: 'Ada', pin_code: '1111' })).id
  const row = { name: 'Early', color: '#ffffff', start_time: '08:00', end_time: '16:00' }
  shiftId = (await supabase.from('pos_shifts').insert(row).select().single().throwOnError()).data.id
})
afterEach(goOnline)

const procedures = [
  { why: 'by the backend’s procedures', refused: false },
  { why: 'without them', refused: true },
]

/** The next call of the procedure fails. */
const refuse = (procedure: string) => failNext(ownerId, 'POST', `rpc/${procedure}`)

test.each(procedures)('a shift begins once and ends, $why', async ({ refused }) => {
  if (refused) await refuse('start_shift')
  const started = await teamService.startShift(memberId, null, shiftId, 'Till 2')
  expect(started).toMatchObject({ shift_name: 'Early', status: 'active', notes: 'Till 2' })
  // The second start names no shift, yet must return the open log with its shift name and not
  // begin another.
  expect(await teamService.startShift(memberId)).toMatchObject({ id: started.id, shift_name: 'Early' })
  expect(teamService.getCurrentShiftLog()?.id).toBe(started.id)

  // Armed anew for each procedure, since a failure is used up by one call.
  if (refused) await refuse('end_shift')
  // The shift ends moments after it began, hence zero hours.
  expect(await teamService.endShift(started.id)).toMatchObject({ status: 'completed', actual_hours: 0 })
  expect(await teamService.getActiveShiftLog(memberId)).toBeNull()
})

test.each(procedures)('the rota names today’s shift, $why', async ({ refused }) => {
  const ask = async () => {
    if (refused) await refuse('get_assigned_shift_for_today')
    return teamService.getAssignedShiftForToday(memberId)
  }
  expect(await ask()).toBeNull()
  // A day back, so that the assignment also holds while the business day is still yesterday's.
  const yesterday = new Date(Date.now() - 24 * 3_600_000).toISOString().slice(0, 10)
  // The row names no weekday, so the test does not depend on the day on which it runs.
  const row = { team_member_id: memberId, shift_id: shiftId, effective_from: yesterday }
  await supabase.from('shift_assignments').insert(row).throwOnError()
  // The location is null although a shop is open: it is the shift's own, not the one for which was
  // asked.
  expect(await ask()).toEqual({
    shift_id: shiftId,
    shift_name: 'Early',
    shift_color: '#ffffff',
    start_time: '08:00',
    end_time: '16:00',
    is_overnight: false,
    location_id: null,
    location_name: null,
  })
})
