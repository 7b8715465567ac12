/*
 * Renders the cart picker and the line picker against the shared query client, the real team
 * service and the stores, so a press runs through listing, PIN check and amount entry up to the
 * callbacks. Members and roles are laid down once for all tests, while the discount list is
 * written anew before each. The callbacks in `handlers` and the spy on the alert are shared, so
 * their calls must be cleared between tests for the counts to hold.
 */
import { QueryClientProvider } from '@tanstack/react-query'
import { fireEvent, render, screen, waitFor } from '@testing-library/react-native'
import type { ReactNode } from 'react'
import { Alert } from 'react-native'

import { teamSyncService } from '@/services/domain/team-service/offline/team-sync-service'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { Discount } from '@/types/catalog'

import { aMember, aRole } from '@test/team'
import { DiscountSelectionModal } from './DiscountSelectionModal'
import { ItemDiscountModal } from './ItemDiscountModal'

const handlers = {
  onClose: jest.fn(),
  onSelectDiscount: jest.fn(),
  onApplyManualDiscount: jest.fn(),
  onRemoveDiscount: jest.fn(),
}
/**
 * Clearing the mocks before a test forgets the calls but keeps this empty implementation, so an
 * alert stays silent and its text can be read from the calls.
 */
const alert = jest.spyOn(Alert, 'alert').mockImplementation()

const aDiscount = (name: string, over: Partial<Discount> = {}): Discount => ({
  id: name,
  name,
  type: 'percentage',
  amount: 12.5,
  user_id: 'owner',
  apply_after_tax: false,
  requires_passcode: false,
  is_active: true,
  ...over,
})
const staff = aDiscount('Staff')
const goodwill = aDiscount('Goodwill', { type: 'amount', amount: 3, requires_passcode: true })
const open = aDiscount('Open', { type: 'variable_amount', amount: null })
/**
 * The PIN tests rest on these pairs: 2222 belongs to a Manager of level 80, 1111 to a Cashier with
 * the level that `aRole` gives.
 */
const roles = [aRole({ name: 'Manager', level: 80 }), aRole({ name: 'Cashier' })]
const staffMembers = [
  aMember({ pin_code: '2222', job_role_id: roles[0]!.id }),
  aMember({ pin_code: '1111', job_role_id: roles[1]!.id }),
]

const around = {
  wrapper: ({ children }: { children: ReactNode }) => (
    <QueryClientProvider client={queryClient}>{children}</QueryClientProvider>
  ),
}
const button = (name: string | RegExp) => screen.getByRole('button', { name })
/**
 * A string name must match the whole label, so '1' finds the key of the PIN pad and not a row such
 * as "Staff 12.5% off".
 */
const press = (...names: string[]) => names.forEach((name) => fireEvent.press(button(name)))

beforeAll(async () => {
  useTeamStore.setState({ jobRoles: roles })
  await teamSyncService.cacheTeamMembers(staffMembers)
})
beforeEach(() => {
  jest.clearAllMocks()
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
  usePOSDataStore.setState({ isInitialDataLoaded: true })
  // The inactive 'Old' is in the list on purpose: its absence on screen then shows that the picker
  // leaves it out.
  const listed = [staff, goodwill, open, aDiscount('Old', { is_active: false })]
  // Written before each test because the test of the variable types puts a list of its own under
  // the same key.
  queryClient.setQueryData(queryKeys.discounts.active(undefined), listed)
})
// Cached queries hold timers for their removal, which could keep the test process waiting after
// the last test.
afterAll(() => queryClient.clear())

test('a line takes a preset, but none that is for carts', () => {
  render(<ItemDiscountModal visible itemPrice={4} itemQuantity={3} {...handlers} />, around)
  expect(screen.queryByText('Old')).toBeNull()
  // A preset with a variable amount stays in the list of a line, but disabled and with the reason
  // in its label.
  expect(button('Open Cart-level only')).toBeDisabled()
  press('Staff 12.5% off')
  expect(handlers.onSelectDiscount).toHaveBeenCalledWith(staff)
  expect(handlers.onClose).toHaveBeenCalledTimes(1)
})

// The sale keeps its own copy of the preset. With 10% in the sale and 12.5% in the list, both rows
// appear under the same id: the first selected, the second on offer. The id 'gone' is in no list,
// and its row must still show.
test.each([
  { why: 'changed', applied: { ...staff, amount: 10 }, chosen: 'Staff 10% off', offered: 'Staff 12.5% off' },
  { why: 'the same', applied: staff, chosen: 'Staff 12.5% off', offered: 'Goodwill $3.00 off' },
  { why: 'typed', applied: { ...open, amount: 4 }, chosen: 'Open $4.00 off', offered: 'Open Variable $ off' },
  {
    why: 'deleted',
    applied: { ...staff, id: 'gone', name: 'Old guest' },
    chosen: 'Old guest 12.5% off',
    offered: 'Staff 12.5% off',
  },
])('a chosen preset, $why since, is shown as the sale has it', ({ applied, chosen, offered }) => {
  render(<DiscountSelectionModal visible subtotal={10} selectedDiscount={applied} {...handlers} />, around)
  // Comparing whole arrays also proves that no second row is selected.
  expect(screen.getAllByRole('button', { selected: true })).toEqual([button(chosen)])
  expect(button(offered)).not.toBeSelected()
})

test('a protected preset is given with the PIN of a manager, not of a cashier', async () => {
  render(<DiscountSelectionModal visible subtotal={10} {...handlers} />, around)
  // The row opens the PIN pad, and the fourth digit submits: no further key is pressed.
  press('Goodwill $3.00 off', '1', '1', '1', '1')
  await screen.findByText('Enter a valid owner or manager PIN')
  expect(handlers.onSelectDiscount).not.toHaveBeenCalled()
  // Nothing is deleted before these digits, so the refused 1111 must have left the pad empty.
  press('2', '2', '2', '2')
  await waitFor(() => expect(handlers.onSelectDiscount).toHaveBeenLastCalledWith(goodwill))
})

// With a subtotal of 10, an amount may reach $10.00, so 11 is too much. A percentage ends at 100
// whatever the subtotal, so 101 is too much.
test.each([
  { type: 'variable_amount', row: 'Open Variable $ off', hint: 'MAX $10.00', tooMuch: '11', amount: 4 },
  { type: 'variable_percentage', row: 'Open Variable % off', hint: 'MAX 100%', tooMuch: '101', amount: 25 },
] as const)('a $type asks for the PIN, then for its value', async ({ type, row, hint, tooMuch, amount }) => {
  const variable = { ...open, type, requires_passcode: true }
  queryClient.setQueryData(queryKeys.discounts.active(undefined), [variable])
  render(<DiscountSelectionModal visible subtotal={10} {...handlers} />, around)
  press(row, '2', '2', '2', '2')
  await screen.findByText(hint)
  // The check at the head of each round covers the round before it. Thus the empty text and the
  // excessive one are both proven to give nothing, and only the third round may call back.
  for (const text of ['', tooMuch, String(amount)]) {
    expect(handlers.onSelectDiscount).not.toHaveBeenCalled()
    fireEvent.changeText(screen.getByLabelText('Discount amount'), text)
    press('APPLY')
  }
  // The limit is cut out of the hint, "$10.00" or "100%", and must stand in the message of the
  // latest alert.
  expect(alert.mock.lastCall?.[1]).toContain(hint.replace('MAX ', ''))
  // The typed value comes back inside the preset, in place of its null amount, and not as a manual
  // discount.
  expect(handlers.onSelectDiscount).toHaveBeenCalledWith({ ...variable, amount })
  expect(handlers.onApplyManualDiscount).not.toHaveBeenCalled()
})

test('an amount is given by the key that ends it too', () => {
  render(<DiscountSelectionModal visible subtotal={10} {...handlers} />, around)
  fireEvent.press(screen.getByText('MANUAL'))
  const field = screen.getByLabelText('Discount amount')
  fireEvent.changeText(field, '2')
  // Stands for the confirming key of the keyboard: APPLY is not pressed in this test.
  fireEvent(field, 'submitEditing')
  expect(handlers.onApplyManualDiscount).toHaveBeenCalledWith(2)
  expect(handlers.onClose).toHaveBeenCalledTimes(1)
})

test('an amount is typed, limited, applied and removed', () => {
  const picker = (currentManualDiscount: number) => (
    <ItemDiscountModal
      visible
      itemPrice={4}
      itemQuantity={3}
      currentManualDiscount={currentManualDiscount}
      {...handlers}
    />
  )
  render(picker(2.5), around)
  const field = screen.getByLabelText('Discount amount')
  expect(field.props.value).toBe('2.5')
  expect(screen.getByText('CURRENT: $2.50')).toBeVisible()
  // The line comes to 4 × 3 = 12, so 13 is over the limit. A lone point is no number, and '2.000'
  // could mean two thousand or two, so the cashier is asked to write it clearly.
  for (const text of ['13', '.', '2.000']) {
    fireEvent.changeText(field, text)
    press('APPLY')
  }
  expect(alert.mock.calls.map(([, message]) => message)).toEqual([
    'Discount cannot exceed the item total of $12.00.',
    'Please enter a valid discount amount.',
    'Write 2,000 or 2.',
  ])
  expect(handlers.onClose).not.toHaveBeenCalled()
  fireEvent.changeText(field, '12')
  press('APPLY')
  expect(handlers.onApplyManualDiscount).toHaveBeenCalledWith(12)
  press('REMOVE')
  expect(handlers.onRemoveDiscount).toHaveBeenCalledTimes(1)
  // One close comes from APPLY and one from REMOVE. The modal is still there for the second
  // because `visible` never changes here.
  expect(handlers.onClose).toHaveBeenCalledTimes(2)
})
