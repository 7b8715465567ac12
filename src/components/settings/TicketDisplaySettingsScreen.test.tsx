import { alerts, answerAlert } from '@test/notices'
import { failNext, goOffline, goOnline } from '@test/owner-session'
import { press, renderScreen } from '@test/render-screen'
import { hire, type Shop, signInToShop, workAs } from '@test/shop'
import { act, screen, waitFor } from '@testing-library/react-native'

import { authorizeTicketAction, TicketActionOverrideRequiredError } from '@/services/app/ticket-action-guard'
import { loadPersistedTicketActionPolicy } from '@/services/domain/ticket-service/action-policy'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { secureStore } from '@/services/platform/device/secure-store'
import { useTicketActionPolicyStore } from '@/store/useTicketActionPolicyStore'
import { useTicketDisplaySettingsStore } from '@/store/useTicketDisplaySettingsStore'

import { TicketDisplaySettingsScreen } from './TicketDisplaySettingsScreen'

const PROTECT = 'Protect ticket printing'
const WRONG_PIN = 'Enter a valid owner or manager PIN'

let shop: Shop
let managerPin: string
beforeEach(async () => {
  shop = await signInToShop()
  managerPin = (await workAs('manager')).pin_code
  useTicketDisplaySettingsStore.getState().reset()
  await useTicketActionPolicyStore.getState().refresh(shop.locationId)
})
afterEach(() => act(goOnline))

const switchOf = (name: string) => screen.getByRole('switch', { name })
const padClosed = () =>
  waitFor(() => expect(screen.queryAllByText('Manager approval required').length).toBe(0))
const storedPolicies = () => shop.read('location_ticket_action_policies')

async function enter(pin: string) {
  for (const digit of pin) await press(digit)
}

async function askToProtect() {
  await renderScreen(<TicketDisplaySettingsScreen />)
  await press(PROTECT, 'switch')
}

test("a manager's PIN protects ticket printing on every register; a cashier's does not", async () => {
  const cashier = await hire('cashier', 'Ben')
  const ticket = {
    id: await shop.add('saved_orders', { ticket_name: 'Table 1', location_id: shop.locationId }),
  }
  const printElsewhere = () =>
    shop.client.rpc('authorize_ticket_action', {
      p_ticket_id: ticket.id,
      p_action: 'ticket_print',
      p_pin: null,
      p_idempotency_key: String(Math.random()),
    })
  await askToProtect()
  await enter(cashier.pin_code)
  await screen.findByText(WRONG_PIN)
  expect((await printElsewhere()).error).toBeNull()

  await enter(managerPin)
  await padClosed()
  expect(switchOf(PROTECT)).toBeChecked()
  expect(await storedPolicies()).toMatchObject([
    {
      require_bill_reprint_override: false,
      require_ticket_print_override: true,
      require_add_items_override: true,
    },
  ])
  expect((await printElsewhere()).error?.message).toMatch(/override required/i)

  expect(await loadPersistedTicketActionPolicy(shop.locationId)).toMatchObject({ version: 1 })
  act(goOffline)
  await expect(
    authorizeTicketAction({ ticket, action: 'ticket_print', locationId: shop.locationId }),
  ).rejects.toThrow(TicketActionOverrideRequiredError)
})

test('a change made elsewhere is not undone, also when this register has not heard of it', async () => {
  await askToProtect()
  await shop.client
    .rpc('update_location_ticket_action_policy', {
      p_location_id: shop.locationId,
      p_require_bill_reprint_override: true,
      p_require_ticket_print_override: false,
      p_require_add_items_override: true,
      p_pin: managerPin,
    })
    .throwOnError()
  await enter(managerPin)
  await padClosed()
  expect(await storedPolicies()).toMatchObject([
    { require_bill_reprint_override: true, require_ticket_print_override: true },
  ])
})

test.each([
  {
    when: 'no answer comes',
    fail: () => failNext(shop.userId, 'POST', 'rpc/update_location_ticket_action_policy', 'drop'),
    told: { message: 'No connection. Check your network and try again.' },
  },
  {
    when: 'the register has gone offline',
    fail: async () => act(goOffline),
    told: { title: 'Internet Required' },
  },
])('a right PIN is not called wrong when $when', async ({ fail, told }) => {
  await askToProtect()
  await fail()
  await enter(managerPin)
  expect(await answerAlert()).toMatchObject(told)
  await padClosed()
  expect(switchOf(PROTECT)).not.toBeChecked()
})

test('a change that the backend has made stands, also when the device cannot keep its copies', async () => {
  await askToProtect()
  jest.spyOn(secureStore, 'setItem').mockRejectedValue(new Error('Disk full'))
  await safeExecuteQuery(`CREATE TRIGGER disk_full BEFORE INSERT ON location_ticket_action_policies
    WHEN NEW.location_id = '${shop.locationId}' BEGIN SELECT RAISE(ABORT, 'Disk full'); END`)
  await enter(managerPin)
  await padClosed()
  expect(switchOf(PROTECT)).toBeChecked()
  expect(alerts()).toEqual([])
})

test('closing the pad changes nothing', async () => {
  await askToProtect()
  await press('Close')
  expect(switchOf(PROTECT)).not.toBeChecked()
  expect(screen.getByText('Policy source: server')).toBeTruthy()
  expect(alerts()).toEqual([])
})

test("offline and without a policy all is protected, and the register's own settings still change", async () => {
  const bar = await shop.add('pos_departments', { name: 'Bar', location_id: shop.locationId })
  await shop.loadCatalog()
  await useTicketActionPolicyStore.getState().hydrate('a-location-never-seen')
  goOffline()
  await renderScreen(<TicketDisplaySettingsScreen />)
  expect(screen.getByText('No cached policy; protected actions fail closed.')).toBeTruthy()
  expect(screen.getAllByRole('switch', { name: /^Protect/, checked: true, disabled: true })).toHaveLength(3)
  expect(screen.getByText(/can only be changed while online/)).toBeTruthy()

  await press('Auto-print received tickets', 'switch')
  await press('Bar', 'switch')
  expect(useTicketDisplaySettingsStore.getState()).toMatchObject({
    autoPrintReceivedTickets: true,
    departmentFilterIds: [bar],
  })
})

test('the filter of a department that is gone can be ended', async () => {
  useTicketDisplaySettingsStore.getState().toggleDepartmentFilter('deleted')
  await renderScreen(<TicketDisplaySettingsScreen />)
  await press('Unavailable department', 'switch')
  expect(useTicketDisplaySettingsStore.getState().departmentFilterIds).toEqual([])
  expect(screen.getByText('No departments available yet.')).toBeTruthy()
})
