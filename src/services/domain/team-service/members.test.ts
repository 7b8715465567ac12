import { backend } from '@test/backend'
import { spoilNext } from '@test/online-orders'
import { failNext, goOffline, goOnline, openShop, signInNewOwner } from '@test/owner-session'
import { aMember } from '@test/team'
import { until } from '@test/until'

import { updateCurrentUserId } from '@/services/platform/database/engine'
import { clearAllOfflineDatabaseData } from '@/services/platform/database/wipe'
import { randomUUID } from '@/services/platform/device/random'
import { alertQueue } from '@/services/platform/device/alert-queue'
import { appEvents } from '@/services/platform/events'
import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { supabase } from '@/services/platform/supabase'
import { useTeamStore } from '@/store/useTeamStore'

import { isBusinessOwnerTeamMember } from '../team-owner'
import type { NewTeamMember, TeamMemberChanges } from './members'
import { teamService } from './index'

let ownerId: string
let harbour: string

beforeEach(async () => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  await clearAllOfflineDatabaseData()
  ownerId = await signInNewOwner()
  harbour = openShop()
})
afterEach(goOnline)

const hire = (pin_code: string, over: Partial<NewTeamMember> = {}) =>
  teamService.createTeamMember({ preferred_name: `Ada ${pin_code}`, pin_code, ...over })

const change = (id: string, changed: TeamMemberChanges) =>
  teamService.updateTeamMember(id, { loaded: {}, changed })

const names = (members: { preferred_name: string }[]) => members.map((member) => member.preferred_name).sort()

const taken = 'PIN code already exists. Please choose a different PIN.'
const reserved = /reserved for the business owner/

test('a PIN belongs to one member, however many ask for it at once', async () => {
  const asked = await Promise.allSettled([hire('1111'), hire('1111')])
  expect(asked.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected'])
  const ben = await hire('2222')
  await expect(hire('1111')).rejects.toThrow(taken)
  await expect(change(ben.id, { pin_code: '1111' })).rejects.toThrow(taken)
  await expect(change(ben.id, { pin_code: '2222', preferred_name: 'Ben' })).resolves.toMatchObject({
    pin_code: '2222',
    preferred_name: 'Ben',
  })
})

test('the reserved PIN is for the owner’s own member alone', async () => {
  const [owner] = await teamService.getTeamMembers()
  const ada = await hire('1111')
  await expect(hire('9990')).rejects.toThrow(reserved)
  await expect(change(ada.id, { pin_code: '9990' })).rejects.toThrow(reserved)
  const updated = await change(owner!.id, { pin_code: '9990' })
  expect(updated).toMatchObject({ user_id: ownerId, pin_code: '9990' })
})

test('empty ids are none, an empty location is the current one', async () => {
  const ada = await hire('1111', { job_role_id: '', department_id: ' ', location_id: '' })
  expect(ada).toMatchObject({ job_role_id: null, department_id: null, location_id: harbour, is_active: true })
  const market = openShop()
  expect(await change(ada.id, { last_name: 'L.' })).toMatchObject({
    location_id: harbour,
  })
  expect(await change(ada.id, { location_id: '' })).toMatchObject({
    location_id: market,
  })
})

test('a location’s staff, from the backend and then from this device', async () => {
  await hire('1111')
  await hire('2222', { location_id: randomUUID() })
  const gone = await hire('3333')
  await teamService.toggleTeamMemberStatus(gone.id, false)
  await supabase.from('team_members').update({ location_id: null }).eq('pin_code', '1111').throwOnError()

  const online = await teamService.getTeamMembers(harbour)
  expect(names(online)).toEqual(['Ada 1111', 'Ada 3333', 'Owner'])
  expect(online.filter((member) => isBusinessOwnerTeamMember(member))).toHaveLength(1)
  expect((await teamService.getJobRoles()).map(({ name }) => name)).toEqual([
    'Owner',
    'Manager',
    'Cashier',
    'Sales Associate',
  ])

  goOffline()
  expect(names(await teamService.getTeamMembers(harbour))).toEqual(['Ada 1111', 'Owner'])
  expect(await teamService.getJobRoles()).toHaveLength(4)
  expect(await teamService.getTeamMemberById(gone.id)).toMatchObject({ is_active: false })
})

test('the order of the staff tells nothing of their PINs', async () => {
  await teamService.ensureOwnerTeamMember('5000')
  await hire('6000', { preferred_name: 'Ben' })
  await hire('4000', { preferred_name: 'Zuri' })
  const listed = async () => (await teamService.getTeamMembers()).map((member) => member.preferred_name)
  expect(await listed()).toEqual(['Ben', 'Owner', 'Zuri'])
  goOffline()
  expect(await listed()).toEqual(['Ben', 'Owner', 'Zuri'])
})

test('without a copy, a failed read fails', async () => {
  await failNext(ownerId, 'GET', 'team_members')
  await expect(teamService.getTeamMembers()).rejects.toMatchObject({ message: expect.any(String) })
  goOffline()
  await expect(teamService.getJobRoles()).rejects.toMatchObject({
    message: expect.stringContaining('Network request failed'),
  })
})

test('an answer that comes after a change of account leaves no staff behind', async () => {
  await supabase
    .from('team_members')
    .insert({ preferred_name: 'Ada', pin_code: '1111', location_id: getCurrentLocationId() })
    .throwOnError()
  const request = globalThis.fetch
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (...call) => {
    const answer = await request(...call)
    if (String(call[0]).includes('/team_members?')) updateCurrentUserId(randomUUID())
    return answer
  })
  await teamService.getTeamMembers()
  expect(await teamService.getCachedTeamMembers()).toEqual([])
})

interface Mail {
  subject: string
  text: string
  html: string
}

const findMail = async (address: string) =>
  ((await (await fetch(`${backend.mailUrl}?to=${address}`)).json()) as Mail[])[0]

test('a member with an address is mailed the PIN', async () => {
  const notices: string[] = []
  const stop = appEvents.on('STAFF_NOTICE', (text) => notices.push(text))
  const email = `${randomUUID()}@example.com`
  await hire('1111', { email, preferred_name: '<b>Ada</b>' })
  const mail = await until(() => findMail(email))
  expect(mail).toMatchObject({
    subject: 'Your POS access details',
    text: [
      'Welcome to the team, <b>Ada</b>!',
      'Role: Team Member',
      'Personal access PIN: 1111',
      'Use this PIN to clock in/out and sign in to POS features allowed by your role.',
    ].join('\n'),
  })
  expect(mail.html).toContain('Welcome to the team, &#60;b&#62;Ada&#60;/b&#62;!')
  await until(async () => notices.length > 0)
  expect(notices).toEqual([`The personal access PIN of <b>Ada</b> has been sent to ${email}.`])
  stop()
})

test.each([
  { who: 'whoever has hired the member', help: '1111' },
  { who: 'the next person at the register', help: 'it stands under Team.' },
])('of a PIN that could not be mailed, $who is told "$help"', async ({ who, help }) => {
  alertQueue.setState({ alerts: [] })
  spoilNext(/send-email/, 'refused')
  await hire('1111', { email: 'ada@example.com', preferred_name: 'Ada' })
  if (who.startsWith('the next')) useTeamStore.getState().setCurrentTeamMember(aMember())
  await until(async () => alertQueue.getState().alerts.length > 0)
  const message = `The PIN could not be mailed to ada@example.com. Please tell Ada in person: ${help}`
  expect(alertQueue.getState().alerts).toMatchObject([{ title: 'PIN not sent', message }])
})
