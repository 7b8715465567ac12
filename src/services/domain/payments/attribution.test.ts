import { goOffline, goOnline, openShop, signInNewOwner } from '@test/owner-session'
import { aMember, aSession } from '@test/team'
import { useTeamStore } from '@/store/useTeamStore'
import type { ClockSession, ShiftLog, TeamMember } from '@/types/team'

import { teamService } from '@/services/domain/team-service'
import { resolvePaymentTeamContext } from './attribution'

const [harbour, market] = ['harbour', 'market']
const [ada, ben] = [aMember(), aMember({ preferred_name: 'Ben' })]
const olive = aMember({ user_id: 'olive', business_owner_id: 'olive' })
const adaHere = aSession({ team_member_id: ada.id, location_id: harbour })
const adaElsewhere = aSession({ team_member_id: ada.id, location_id: market })

const shiftOf = ({ id, team_member_id, location_id }: ClockSession): ShiftLog => ({
  id: `shift of ${id}`,
  team_member_id,
  location_id,
  clock_session_id: id,
  status: 'active',
  shift_id: null,
  clock_in_time: '',
  clock_out_time: null,
  scheduled_start: null,
  scheduled_end: null,
  actual_hours: null,
  notes: null,
})

beforeAll(signInNewOwner)
beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  openShop(harbour)
  goOffline()
})
afterEach(goOnline)

interface Scene {
  why: string
  /** At the register. */
  member?: TeamMember
  session?: ClockSession
  /** Remembered by the service. */
  durable?: ClockSession
  shift?: ShiftLog
  override?: { teamMemberId: string; shiftLogId?: string }
  is: [member: string | null, shift: string | null]
}

test.each<Scene>([
  {
    why: 'the operator, in the open shift',
    member: ada,
    session: adaHere,
    shift: shiftOf(adaHere),
    is: [ada.id, shiftOf(adaHere).id],
  },
  {
    why: 'an operator who clocked in elsewhere, without the shift there',
    member: ada,
    session: adaElsewhere,
    shift: shiftOf(adaElsewhere),
    is: [ada.id, null],
  },
  {
    why: 'whoever is named, in no shift of somebody else',
    member: ada,
    session: adaHere,
    shift: shiftOf(adaHere),
    override: { teamMemberId: ben.id },
    is: [ben.id, null],
  },
  {
    why: 'whoever is named, in the shift that is named',
    override: { teamMemberId: ben.id, shiftLogId: 'morning' },
    is: [ben.id, 'morning'],
  },
  {
    why: 'a member without a session counts only with the one of the location',
    member: ben,
    durable: { ...adaHere, team_member: ada },
    is: [ada.id, null],
  },
  {
    why: 'the owner, who needs no session, whoever else is clocked in',
    member: olive,
    durable: { ...adaHere, team_member: ada },
    is: [olive.id, null],
  },
  {
    why: 'nobody who no longer works here',
    durable: { ...adaHere, team_member: { ...ada, is_active: false } },
    is: [null, null],
  },
  {
    why: 'nobody when the session names two',
    durable: { ...adaHere, team_member: ben },
    is: [null, null],
  },
  { why: 'nobody when nobody clocked in', is: [null, null] },
])('a sale belongs to $why', async ({ member, session, durable, shift, override, is }) => {
  useTeamStore.setState({ currentTeamMember: member ?? null, currentSession: session ?? null })
  teamService.clearCurrentSession()
  Object.assign(teamService, { currentSession: durable ?? null, currentShiftLog: shift ?? null })
  const [teamMemberId, shiftLogId] = is
  expect(await resolvePaymentTeamContext('test', override)).toEqual({ teamMemberId, shiftLogId })
})
