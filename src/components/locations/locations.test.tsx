import { act, screen, waitFor } from '@testing-library/react-native'

import { anItem } from '@test/catalog'
import { holdAnswers } from '@test/late-answers'
import { alerts, answerAlert, toasts } from '@test/notices'
import { failNext } from '@test/owner-session'
import { fill, PHONE, press, renderScreen, TABLET } from '@test/render-screen'
import { hire, type Shop, signInToShop, workAs } from '@test/shop'
import { ringUp, stockedLines } from '@test/soda-cart'
import { pressOnTop } from '@test/top-sheet'

import { CreateCustomerScreen } from '@/components/customers/CreateCustomerScreen'
import { MenuScreen } from '@/components/navigation/MenuScreen'
import { LocationService } from '@/services/domain/location-service'
import { teamService } from '@/services/domain/team-service'
import { requestLocationSwitch } from '@/services/app/location-switch'
import { reportNetworkState } from '@/services/platform/device/network-state.node'
import { useLocationStore } from '@/store/useLocationStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { CartLine } from '@/types/cart'
import type { Location } from '@/types/location'

import { DeletedLocationNotice } from './DeletedLocationNotice'
import { searchLocations } from './location-texts'

let shop: Shop
let harbour: string
const currentId = () => useLocationStore.getState().currentLocation?.id
const isGone = (text: string) => waitFor(() => expect(screen.queryAllByText(text).length).toBe(0))
const split = useSplitPaymentStore.getState
const startSplit = () => split().startEqual(2000, 2, { amount: 2000, cartItems: [], source: 'library' })

const refused = {
  title: 'Location not switched',
  message: 'Switching needs a connection to the server.\nThe register is at Market Street.',
}

function refuseSwitches() {
  const { decision, setDecision } = usePosRuntimePolicyStore.getState()
  setDecision({ ...decision, mode: 'offline-full' })
}

async function open(entry: string, size = TABLET) {
  const shown = await renderScreen(<MenuScreen />, { size })
  await press(entry)
  return shown
}

beforeEach(async () => {
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
  shop = await signInToShop()
  harbour = await shop.add('pos_locations', {
    name: 'Olive Fish',
    business_name: 'Olive Fish',
    nickname: 'Harbour',
    city: 'Tanga',
    postal_code: '21101',
  })
})
afterEach(() => {
  act(() => split().reset())
  jest.restoreAllMocks()
  reportNetworkState({ isConnected: true, isInternetReachable: true })
})

test.each([
  { text: 'HARB', found: 1 },
  { text: 'fish', found: 1 },
  { text: 'tanga', found: 1 },
  { text: ' tanga', found: 0 },
  { text: '  ', found: 2 },
])('the search for "$text" finds $found', ({ text, found }) => {
  const locations = [{ nickname: 'Harbour', business_name: 'Olive Fish', city: 'Tanga' }, {}] as Location[]
  expect(searchLocations(locations, text)).toHaveLength(found)
})

test('a switch to a location that has gone meanwhile says so', async () => {
  expect(await requestLocationSwitch({ locationId: 'gone', holdsTicket: false })).toBe(false)
  expect((await answerAlert()).message).toMatch(/^This location is no longer there/)
})

describe('the switcher', () => {
  test('switches with one tap, and ends a split of which nothing is paid', async () => {
    startSplit()
    await open('Switch location', PHONE)
    await press('Harbour')
    await isGone('Switching locations')
    expect([currentId(), split().isActive]).toEqual([harbour, false])
  })

  test('tells a manager of one location that others would have to open the register at another', async () => {
    const currentTeamMember = { ...(await workAs('manager')), location_id: shop.locationId }
    useTeamStore.setState({ currentTeamMember })
    const { id } = await hire('staff', 'Ben')
    await shop.client.from('team_members').update({ location_id: harbour }).eq('id', id).throwOnError()
    await teamService.getTeamMembers()
    await open('Switch Location')
    await press('Harbour')
    expect((await answerAlert('Cancel')).title).toBe('You cannot sign in there')
    await isGone('Switching locations')
    expect(currentId()).toBe(shop.locationId)
  })

  test('says why the policy refuses, and where the register is', async () => {
    refuseSwitches()
    await open('Switch Location')
    await press('Harbour')
    expect(await answerAlert()).toEqual(refused)
    await isGone('Switching locations')
    expect([currentId(), screen.queryAllByText('Select location').length]).toEqual([shop.locationId, 0])
  })

  test('is off while the backend is not known to be in reach', async () => {
    await open('Switch Location')
    await screen.findByText('Harbour')
    await act(async () => reportNetworkState({ isConnected: true, isInternetReachable: null }))
    await screen.findByText('Location switching is unavailable while offline.')
    expect(screen.getByRole('button', { name: 'Harbour' })).toBeDisabled()
  })

  test('leaves no half-paid split behind', async () => {
    startSplit()
    split().commitCurrentPart({ paymentType: 'Cash', paymentMethod: 'Cash' })
    await open('Switch Location')
    await press('Harbour')
    expect((await answerAlert()).message).toMatch(/split payment is partly paid/)
    expect([currentId(), split().paidAmount()]).toEqual([shop.locationId, 1000])
  })

  test('leaves what was paid towards a ticket to wait there with it', async () => {
    const cartItems = [{ ticketId: 'cake' }] as CartLine[]
    split().startEqual(2000, 2, { amount: 2000, cartItems })
    split().commitCurrentPart({ paymentType: 'Cash', paymentMethod: 'Cash' })
    await open('Switch Location')
    await press('Harbour')
    await isGone('Switching locations')
    expect([currentId(), split().waiting]).toMatchObject([harbour, [{ results: [{ amount: 1000 }] }]])
  })

  test('asks before it empties the cart', async () => {
    const { cart } = await open('Switch Location')
    act(() => void cart.getState().addItem(anItem({ name: 'Soda', track_stock: false })))
    await press('Harbour')
    expect((await answerAlert('Cancel')).title).toBe('Empty the cart?')
    await isGone('Switching locations')
    expect([currentId(), cart.getState().items.length]).toEqual([shop.locationId, 1])
  })

  test('asks for what is half entered behind another tab, and waits for what is being saved there', async () => {
    const menuBesideForm = (
      <>
        <MenuScreen />
        <CreateCustomerScreen presentation="embedded" onClose={jest.fn()} />
      </>
    )
    await renderScreen(menuBesideForm, { size: TABLET })
    await fill('First Name', 'Zuhura')
    await fill('Last Name', 'Mrisho')
    await fill('Email Address', 'zuhura@example.com')
    const switchTo = async (name: string) => {
      await press('Switch Location')
      await press(name)
    }
    await switchTo('Harbour')
    const { message } = await answerAlert('Keep editing')
    expect(message).toBe('What you have entered under "New customer" will be lost.')
    await isGone('Switching locations')

    const { whenAsked, release } = holdAnswers('customers')
    await press('Create customer')
    await whenAsked()
    await switchTo('Harbour')
    expect((await answerAlert()).message).toBe('"New customer" is still being saved.')
    await isGone('Switching locations')
    const now = Date.now
    jest.spyOn(Date, 'now').mockImplementation(() => now() + 60_000)
    await switchTo('Harbour')
    expect((await answerAlert('Wait')).title).toBe('Go on without waiting?')
    await isGone('Switching locations')
    jest.mocked(Date.now).mockRestore()
    release()
    expect((await answerAlert()).title).toBe('Success')
    expect(await shop.read('customers')).toMatchObject([
      { first_name: 'Zuhura', location_id: shop.locationId },
    ])

    await switchTo('Harbour')
    await isGone('Switching locations')
    expect(currentId()).toBe(harbour)
  })

  test('takes no ticket to another location', async () => {
    const { cart } = await open('Switch Location')
    act(() => cart.setState({ currentTicketId: 'ticket' }))
    await press('Harbour')
    expect((await answerAlert()).message).toMatch(/holds a ticket/)
    expect(currentId()).toBe(shop.locationId)
  })
})

describe('the manager', () => {
  test.each([
    { why: 'to another location', row: /^Harbour/, isRefused: false, moves: true },
    { why: 'that the policy refuses', row: /^Harbour/, isRefused: true, moves: false },
    { why: 'to the current location', row: /^Market Street/, isRefused: false, moves: false },
  ])('asks for a switch $why, and by that clocks nobody out', async ({ row, isRefused, moves }) => {
    await workAs('manager')
    await waitFor(async () => expect(await shop.read('clock_sessions')).toHaveLength(1))
    if (isRefused) refuseSwitches()
    await open('Locations')
    await screen.findByText('Harbour')
    await press(row)
    await press('Switch to this Location')
    if (isRefused) expect(await answerAlert()).toEqual(refused)
    else await isGone('Edit')
    await waitFor(() => expect(currentId()).toBe(moves ? harbour : shop.locationId))
    expect(await shop.read('clock_sessions')).toMatchObject([{ is_active: true }])
  })

  test('deletes another location, also at the second try, and never the current one', async () => {
    await open('Locations')
    await screen.findByText('Harbour')
    expect(screen.queryAllByText('Delete').length).toBe(0)
    await press(/^Harbour/)
    await fill('Search', 'nowhere')
    expect(screen.getByText('Tanga, 21101')).toBeVisible()
    await fill('Search', '')

    await failNext(shop.userId, 'PATCH', 'pos_locations')
    await press('Delete')
    await isGone('Checking...')
    await pressOnTop('Delete')
    await waitFor(() =>
      expect(console.error).toHaveBeenCalledWith('Failed to delete location:', expect.anything()),
    )
    await isGone('Deleting...')
    await pressOnTop('Delete')
    await isGone('Delete Location')
    expect(screen.getByText('Location')).toBeVisible()
    expect(await shop.read('pos_locations', { id: harbour })).toMatchObject([{ is_active: false }])
  })

  test('deletes no location with open tickets: the question names them, and moves them here first', async () => {
    const ticket = { user_id: shop.userId, location_id: harbour, status: 'active' }
    await shop.add('saved_orders', { ...ticket, ticket_name: 'Dock' })
    await open('Locations')
    await press(/^Harbour/)
    const { release } = holdAnswers('tickets_with_team_info')
    await press('Delete')
    await press('Checking...')
    release()
    await screen.findByText(/^"Harbour" has 1 open ticket: Dock\. .* move them to "Market Street"\.$/)
    await press('Move tickets')
    await screen.findByText(/^Are you sure you want to delete "Harbour"/)
    expect(await shop.read('saved_orders')).toMatchObject([{ location_id: shop.locationId }])

    // Somebody opens one in the last moment.
    const late = await shop.add('saved_orders', { ...ticket, ticket_name: 'Pier' })
    await pressOnTop('Delete')
    await screen.findByText(/open ticket: Pier/)
    expect(await shop.read('pos_locations', { id: harbour })).toMatchObject([{ is_active: true }])
    await shop.client.from('saved_orders').update({ status: 'voided' }).eq('id', late).throwOnError()
  })

  test('lets a role that only reads the settings change nothing', async () => {
    await workAs({ settings: { read: true } })
    await open('Locations')
    await press(/^Harbour/)
    for (const action of ['Add location', 'Edit', 'Delete']) {
      await press(action)
      expect((await answerAlert()).title).toBe('Access Restricted')
    }
  })

  test('lets who may change the settings add a location, and delete none', async () => {
    await workAs({ settings: { read: true, update: true } })
    await open('Locations')
    await press(/^Harbour/)
    await press('Delete')
    expect((await answerAlert()).title).toBe('Access Restricted')
    await press('Add location')
    await screen.findByLabelText('Location nickname')
  })
})

describe('the form', () => {
  test('refuses a blank and a taken nickname, creates once though an answer is lost, and offers the switch', async () => {
    await open('Locations')
    await press('Add location')
    await fill('Location nickname', '  ')
    await press('Save')
    await screen.findByText('Location nickname is required')
    await fill('Location nickname', 'Harbour')
    await press('Save')
    await screen.findByText('This nickname is already in use')
    await fill('Location nickname', 'harbour')
    await isGone('This nickname is already in use')

    const realFetch = fetch
    const lossy = jest.spyOn(globalThis, 'fetch').mockImplementation(async (url, request) => {
      const answer = await realFetch(url, request)
      if (request?.method === 'POST' && String(url).includes('pos_locations'))
        throw new TypeError('Network request failed')
      return answer
    })
    await press('Save')
    expect(await answerAlert()).toEqual({
      title: 'Error',
      message: 'Failed to save location. Please try again.',
    })
    lossy.mockRestore()
    await press('Save')

    await screen.findByRole('button', { name: /^harbour/ })
    const created = await shop.read('pos_locations', { nickname: 'harbour' })
    expect(created).toMatchObject([
      {
        name: 'Olive Kitchen',
        phone: '+255754210336',
        country: 'United States',
        is_default: false,
        is_active: true,
      },
    ])
    expect((await answerAlert('Switch Now')).message).toMatch(/^"Olive Kitchen" has been created/)
    expect(currentId()).toBe(created[0].id)
  })

  test('the list is not opened anew after a save, over its alert', async () => {
    await open('Locations')
    const title = await screen.findByRole('header', { name: 'Locations' })
    await press('Add location')
    await fill('Location nickname', 'Airport')
    await press('Save')
    await answerAlert('Stay Here')
    await isGone('Location details')
    expect(title).toBeOnTheScreen()
  })

  test('a refused "Switch Now" changes nothing', async () => {
    await open('Locations')
    await press('Add location')
    await fill('Location nickname', 'Airport')
    await press('Save')
    refuseSwitches()
    await answerAlert('Switch Now')
    expect(await answerAlert()).toEqual(refused)
    expect(currentId()).toBe(shop.locationId)
    expect(console.warn).toHaveBeenCalledWith('[LocationSwitch] The switch was refused:', expect.any(Error))
  })

  test('edits the current location under its own nickname', async () => {
    await shop.client.from('pos_locations').update({ nickname: 'Main' }).eq('id', shop.locationId)
    await open('Locations')
    await screen.findByText('Harbour')
    await press('Edit')
    await fill('Location business name', 'Olive Grill')
    await press('Save')
    expect(await answerAlert()).toEqual({ title: 'Success', message: 'Location updated successfully' })
    expect(toasts()).toEqual([])
    expect(useLocationStore.getState().currentLocation).toMatchObject({
      name: 'Olive Grill',
      is_default: true,
    })
    await screen.findByText('Switch to this Location')
  })
})

test('a register whose location was deleted on another one asks to leave it, anew after each sale', async () => {
  useLocationStore.setState({ locations: await LocationService.getLocations(shop.userId) })
  const { cart } = await renderScreen(<DeletedLocationNotice />)
  const sodas = await stockedLines(shop.userId)
  ringUp(cart, sodas, 2000)
  await shop.client
    .from('pos_locations')
    .update({ is_active: false })
    .eq('id', shop.locationId)
    .throwOnError()
  await act(() => useLocationStore.getState().loadLocations(shop.userId))
  const isAsked = () =>
    expect(alerts()).toMatchObject([
      { message: expect.stringMatching(/^"Market Street", .* Switch to "Olive Fish"\?$/) },
    ])

  act(() => cart.getState().clearCart())
  await waitFor(isAsked)
  await answerAlert('Later')
  ringUp(cart, sodas, 2000)
  act(() => cart.getState().clearCart())
  await waitFor(isAsked)
  await answerAlert('Switch')
  await waitFor(() => expect(currentId()).toBe(harbour))
})
