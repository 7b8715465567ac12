/*
 * Runs the create and edit screens against a test shop and checks the alerts, the stored rows and
 * what works offline. Most cases follow one pattern: sign in, hire members, let someone take over
 * the device, fill in the form, press save, then read the table back. The helpers below open the
 * forms, read the PIN field and simulate an answer that gets lost after the server has done its
 * work.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'

import { answerAlert } from '@test/notices'
import { goOffline, goOnline } from '@test/owner-session'
import { fill, press, renderScreen } from '@test/render-screen'
import { hire, type Shop, signInToShop, workAs } from '@test/shop'

import { teamService } from '@/services/domain/team-service'
import { clockInWithPin } from '@/services/domain/team-service/clock-in'
import { appEvents } from '@/services/platform/events'
import { kvStorage } from '@/services/platform/kv-storage'

import { TeamMemberEditModal } from './TeamMemberEditModal'
import { TeamMemberCreateScreen, TeamMemberEditScreen } from './TeamMemberScreens'
import { TeamScreen } from './TeamScreen'

// Several tests end offline; the next one has to start with a connection.
afterEach(() => act(goOnline))

const pinShown = (): string => screen.getByLabelText('Personal PIN').props.value
const isPinHidden = (): boolean => screen.getByLabelText('Personal PIN').props.secureTextEntry
/**
 * Nothing stored yet reads as an empty list, so the length can be compared from the start.
 */
const listTries = () => kvStorage.getJSON<number[]>('refused-pins') ?? []
const edit = (memberId: string) => renderScreen(<TeamMemberEditScreen />, { params: { memberId } })

/**
 * Waits for the generated PIN to fill the field, so that it cannot arrive in the middle of the
 * test's own typing.
 */
async function create() {
  const shown = await renderScreen(<TeamMemberCreateScreen />)
  await waitFor(() => expect(pinShown()).toHaveLength(4))
  await fill('Preferred name', 'Imani')
  return shown
}

/**
 * Makes sure that the owner has a team record before reading it by the user id of the account.
 */
async function readOwner(shop: Shop) {
  await teamService.ensureOwnerTeamMember()
  const [owner] = await shop.read('team_members', { user_id: shop.userId })
  return owner
}

/** The next write to the table is carried out, and its answer lost. */
function loseAnswerOf(table: string) {
  // The fetch in use is kept before the spy replaces it; calling the global one from inside the
  // spy would call the spy again.
  const send = globalThis.fetch
  const spy = jest.spyOn(globalThis, 'fetch').mockImplementation(async (url, request) => {
    // The request goes out before the failure is thrown, so the row exists although the caller
    // sees a network error.
    const answer = await send(url, request)
    if (request?.method !== 'POST' || !String(url).includes(`/rest/v1/${table}`)) return answer
    // Restored before the throw, so that the next attempt gets its answer.
    spy.mockRestore()
    throw new TypeError('Network request failed')
  })
}

test('a taken PIN and a lost answer keep the entries; the member is stored once and can clock in offline', async () => {
  const shop = await signInToShop()
  const colleague = await hire('staff')
  await clockInWithPin((await readOwner(shop)).pin_code)
  const changed = jest.fn()
  const stop = appEvents.on('TEAM_MEMBER_CHANGED', changed)
  const { router } = await create()
  // The default role arrives after the form. Saving sooner could store the member without the role
  // that is compared below.
  await screen.findByRole('button', { name: 'Permission set, Sales Associate' })

  await fill('Personal PIN', colleague.pin_code)
  await press('Create team member')
  expect((await answerAlert()).message).toBe('PIN code already exists. Please choose a different PIN.')
  // Only the digits count: "7x3-51" is stored as "7351".
  await fill('Personal PIN', '7x3-51')
  loseAnswerOf('team_members')
  await press('Create team member')
  expect((await answerAlert()).title).toBe('Error')
  // Neither the refused PIN nor the lost answer may announce a member, even though the second
  // attempt has stored the row.
  expect(changed).not.toHaveBeenCalled()

  // Nothing is typed again here: the entries have survived both failures, and the repeated id
  // leads to the row already stored.
  await press('Create team member')
  expect((await answerAlert()).message).toBe('Team member created successfully.')
  stop()
  expect(changed).toHaveBeenCalledTimes(1)
  // A save calls both onMemberCreated and onClose, yet the route is left a single time.
  expect(router.back).toHaveBeenCalledTimes(1)
  // An array in toMatchObject must also agree in length, so this proves that there is one Imani
  // and no duplicate.
  expect(await shop.read('team_members', { preferred_name: 'Imani' })).toMatchObject([
    { pin_code: '7351', job_role_id: colleague.job_role_id, location_id: shop.locationId },
  ])
  act(goOffline)
  expect(await teamService.authenticateWithPin('7351')).toMatchObject({ preferred_name: 'Imani' })
})

test('a PIN that is typed before the generated one arrives stays; one that is asked for is shown', async () => {
  await signInToShop()
  // Keeps the resolver of the first PIN, so that the test decides when it arrives: here after
  // "7351" has been typed.
  let answer!: (pin: string) => void
  jest
    .spyOn(teamService, 'generateUniquePin')
    .mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
    .mockResolvedValueOnce('2648')
  await renderScreen(<TeamMemberCreateScreen />)
  await fill('Personal PIN', '7351')
  act(() => answer('1632'))
  await screen.findByRole('button', { name: 'Generate' })
  expect(pinShown()).toBe('7351')
  // A typed PIN stays covered, while one that was asked for is uncovered below so that it can be
  // read.
  expect(isPinHidden()).toBe(true)
  await press('Generate')
  await waitFor(() => expect(pinShown()).toBe('2648'))
  expect(isPinHidden()).toBe(false)
})

test('a taken PIN is refused once, and slows the pads down for one try alone', async () => {
  const shop = await signInToShop()
  const [ada, bob] = [await hire('cashier'), await hire('staff')]
  await clockInWithPin((await readOwner(shop)).pin_code)
  await edit(ada.id)
  await fill('Personal PIN', bob.pin_code)
  // Counted right before the save, so that tries made during the setup do not matter.
  const before = listTries().length
  await press('Update team member')
  expect((await answerAlert()).message).toBe('PIN code already exists. Please choose a different PIN.')
  expect(listTries()).toHaveLength(before + 1)
})

test('only the owner gives the role "Owner", also when it was picked before a manager took over', async () => {
  const shop = await signInToShop({ business_type: 'Retail' })
  await create()
  expect(screen.queryByText('Department')).toBeNull()
  await press(/^Permission set, /)
  await press('Owner', 'radio')
  // The form stays open with "Owner" picked while a manager takes over, so the rights at the time
  // of saving have to decide.
  await act(async () => void (await workAs('manager')))

  await press('Create team member')
  expect((await answerAlert()).message).toMatch(/rights or a level that you do not have/)
  expect(await shop.read('team_members', { preferred_name: 'Imani' })).toEqual([])
  await press(/^Permission set, /)
  await screen.findByRole('radio', { name: 'Cashier' })
  // The choices follow the new operator too. Waiting for "Cashier" first makes sure that the list
  // is there before "Owner" is found missing.
  expect(screen.queryByRole('radio', { name: 'Owner' })).toBeNull()
})

test('the account’s owner takes the role "Owner" back from a member, who is listed under an own name', async () => {
  const shop = await signInToShop()
  const ada = await hire('cashier')
  const { id: ownerRole } = (await shop.read('job_roles', { name: 'Owner' }))![0]
  await clockInWithPin((await readOwner(shop)).pin_code)
  // Gives Ada the role "Owner" through the service and not through the form, which is only used to
  // take it back.
  await teamService.updateTeamMember(ada.id, { loaded: {}, changed: { job_role_id: ownerRole } })

  const { rerender } = await renderScreen(<TeamScreen />)
  await screen.findByRole('button', { name: /^Ada, Owner/ })
  // The mark "(You)" goes by the account and not by the role, so Ada does not get it although her
  // label says "Owner".
  expect(screen.getAllByRole('button', { name: /\(You\)/ })).toHaveLength(1)

  rerender(<TeamMemberEditModal memberId={ada.id} onClose={jest.fn()} />)
  await press('Permission set, Owner')
  await press('Cashier', 'radio')
  await press('Update team member')
  expect((await answerAlert()).title).toBe('Success')
  expect(await shop.read('team_members', { id: ada.id })).toMatchObject([{ job_role_id: ada.job_role_id }])
})

// Runs once for each operator, because the owner and a manager have different rights but must get
// the same refusal.
test.each(['the owner', 'a manager'])(
  'a role deleted elsewhere is not given by %s, nor offered again',
  async (who) => {
    const shop = await signInToShop()
    const ada = await hire('cashier')
    if (who === 'a manager') await workAs('manager')
    else await clockInWithPin((await readOwner(shop)).pin_code)
    await edit(ada.id)
    await press(/^Permission set, /)
    await press('Sales Associate', 'radio')
    // Deleted directly in the database after it was picked, so the form still holds the id of a
    // role that no longer exists.
    await shop.client.from('job_roles').delete().eq('name', 'Sales Associate').throwOnError()
    await press('Update team member')
    expect((await answerAlert()).message).toMatch(/^This permission set was deleted meanwhile/)
    // The refused save leaves the member with the earlier role.
    expect(await shop.read('team_members', { id: ada.id })).toMatchObject([{ job_role_id: ada.job_role_id }])
    await press(/^Permission set/)
    await waitFor(() => expect(screen.queryByRole('radio', { name: 'Sales Associate' })).toBeNull())
  },
)

test('a custom role keeps its draft, is stored once, and leaves the other edits alone', async () => {
  const shop = await signInToShop()
  const ada = await hire('cashier')
  await workAs('manager', 'Max')
  const { router } = await edit(ada.id)
  await fill('Last name (optional)', 'Mushi')
  await fill('Personal PIN', '8462')
  const openRoleForm = async () => {
    await press(/^Permission set, /)
    await press('Create custom role')
  }
  await openRoleForm()
  await fill('Role name', 'Runner')
  // The role form lies over the member form and both have a "Close" button; the last one belongs
  // to the role form.
  await act(async () => void fireEvent.press(screen.getAllByRole('button', { name: 'Close' }).at(-1)!))
  expect(screen.queryByText('Create Custom Role')).toBeNull()
  // The name is not filled in again: "Runner" has to be there still after the role form was closed
  // and reopened.
  await openRoleForm()
  loseAnswerOf('job_roles')
  await press('Create role')
  await screen.findByText('No connection. Check your network and try again.')
  // The first attempt did store the role, so this one must end with that same row, which the count
  // of 1 below confirms.
  await press('Create role')
  await screen.findByRole('button', { name: 'Permission set, Runner' })

  await press('Update team member')
  expect((await answerAlert()).message).toBe('Team member updated successfully!')
  expect(router.back).toHaveBeenCalledTimes(1)
  const roles = await shop.read('job_roles', { name: 'Runner' })
  expect(roles).toHaveLength(1)
  expect(await shop.read('team_members', { id: ada.id })).toMatchObject([
    { last_name: 'Mushi', job_role_id: roles[0].id },
  ])
  // The PIN was changed to "8462", so the device must not let the former one in, even without a
  // connection.
  act(goOffline)
  expect(await teamService.authenticateWithPin(ada.pin_code)).toBeNull()
})

test("the owner's record is locked, and a manager can neither see its PIN nor have it mailed", async () => {
  const shop = await signInToShop()
  const owner = await readOwner(shop)
  await edit(owner.id)
  await waitFor(() => expect(pinShown()).toBe(owner.pin_code))
  // The owner may see the PIN of this record, but PIN, role and active state cannot be changed
  // here.
  expect(screen.getByRole('button', { name: 'Generate' })).toBeDisabled()
  expect(screen.getByRole('button', { name: 'Permission set, Owner' })).toBeDisabled()
  expect(screen.getByRole('switch', { name: 'Active' })).toBeDisabled()

  // Typed by the owner but not saved. The manager's save below must leave this address out and
  // keep the stored one.
  await fill('Email address', 'manager@example.com')

  await act(async () => void (await workAs('manager')))
  expect(pinShown()).toBe('••••')
  expect(screen.getByLabelText('Email address').props.editable).toBe(false)
  // Watches from the takeover on, so the empty list at the end speaks for the manager's save
  // alone.
  const requests = jest.spyOn(globalThis, 'fetch')
  await fill('Phone number', '0754')
  await press('Update team member')
  expect((await answerAlert()).title).toBe('Success')
  expect(await readOwner(shop)).toMatchObject({ mobile_number: '0754', email: owner.email })
  expect(requests.mock.calls.filter(([url]) => String(url).includes('send-email'))).toEqual([])
})

test('who may only read the team sees no PIN in the form and saves nothing', async () => {
  const shop = await signInToShop()
  const ada = await hire('cashier')
  await workAs({ team: { read: true } }, 'Rita')
  await edit(ada.id)
  // An empty name is reported before the missing right is, so this form has to be filled in
  // correctly to reach the second refusal.
  await fill('Preferred name', '')
  expect(pinShown()).toBe('••••')
  await press('Update team member')
  expect(await answerAlert()).toEqual({ title: 'Validation Error', message: 'Preferred name is required.' })
  await fill('Preferred name', 'Eve')
  await press('Update team member')
  expect((await answerAlert()).message).toBe("You don't have permission to edit team members.")
  expect(await shop.read('team_members', { preferred_name: 'Eve' })).toEqual([])
})

test('a form opened offline and saved online keeps the PIN and the place that the device does not hold', async () => {
  const shop = await signInToShop()
  const ada = await hire('cashier')
  await teamService.updateTeamMember(ada.id, { loaded: {}, changed: { location: 'Terrace' } })
  await workAs('manager', 'Max')
  // Offline before the form opens, so it is filled from the device's copy, which holds neither the
  // PIN nor the location.
  goOffline()
  await edit(ada.id)
  await fill('Phone number', '0754')
  await act(goOnline)
  await press('Update team member')
  expect((await answerAlert()).title).toBe('Success')
  // Only the phone number was edited. What the form could not load must not be written back as
  // empty values.
  expect(await shop.read('team_members', { id: ada.id })).toMatchObject([
    { mobile_number: '0754', location: 'Terrace', pin_code: ada.pin_code },
  ])
})

test('a member who exists nowhere is not found', async () => {
  const shop = await signInToShop()
  // The id of a location is well formed but belongs to no member, so the read succeeds and finds
  // nothing.
  await edit(shop.locationId)
  await screen.findByText('Team member not found.')
})
