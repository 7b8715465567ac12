/*
 * Makes the owner's member record through teamService and reads its PIN back from the backend, so
 * that the returned boolean and the table row are checked together. Refused calls must give false
 * and leave no row. The last cases answer some calls of the procedure with a 404, which sends the
 * service down its fallbacks.
 */
import { goOnline, signInNewOwner } from '@test/owner-session'

import { updateCurrentUserId } from '@/services/platform/database/engine'
import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'

import { teamService } from './index'

let ownerId: string

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  ownerId = await signInNewOwner()
})
afterEach(goOnline)

const readPin = async () =>
  (await supabase.from('team_members').select('pin_code').eq('user_id', ownerId).maybeSingle()).data?.pin_code

test.each([
  { why: 'three digits', pin: '123' },
  { why: 'a letter', pin: '12a4' },
  { why: 'another owner’s session', pin: '1234', userId: randomUUID() },
])('nobody becomes a member with $why', async ({ pin, userId = ownerId }) => {
  // Only the third case brings a userId of its own: its PIN is well formed, but the id on the
  // device is no longer that of the Supabase session.
  updateCurrentUserId(userId)
  expect(await teamService.ensureOwnerTeamMember(pin)).toBe(false)
  expect(await readPin()).toBeUndefined()
})

test('the owner gets the PIN asked for, and keeps it', async () => {
  expect(await teamService.ensureOwnerTeamMember('1234')).toBe(true)
  // This call sends no PIN, so the one that is stored has to survive it.
  expect(await teamService.ensureOwnerTeamMember()).toBe(true)
  expect(await readPin()).toBe('1234')
})

/** The backend as it was before the procedure took this argument. */
function withoutArgument(name: string) {
  // Kept before the spy takes its place, because the mock passes all other requests on to it.
  const request = globalThis.fetch
  jest
    .spyOn(globalThis, 'fetch')
    .mockImplementation(async (url, init) =>
      String(url).includes('/ensure_owner_team_member') && String(init?.body).includes(name)
        ? new Response(
            JSON.stringify({ code: 'PGRST202', message: 'function ensure_owner_team_member does not exist' }),
            { status: 404 },
          )
        : request(url, init),
    )
}

test.each([
  { why: 'does not take a PIN yet', missing: 'requested_pin', pin: '4321' },
  { why: 'has only the older procedure', missing: 'owner_user_id', pin: undefined },
])('a backend that $why makes the member, too', async ({ missing, pin }) => {
  // Without 'requested_pin', only calls that carry a PIN fail, and the retry without one gets
  // through. Without 'owner_user_id', each call of this procedure fails.
  withoutArgument(missing)
  expect(await teamService.ensureOwnerTeamMember(pin)).toBe(true)
  expect(await readPin()).toEqual(pin ?? expect.stringMatching(/^\d{4}$/))
})
