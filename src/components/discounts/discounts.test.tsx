/*
 * Runs the discount screens against a test shop and checks both what the operator sees and what is
 * stored. Each test signs in first, adds its discount if it needs one, and then renders. The tests
 * press and fill by visible label, so a changed wording breaks them. The last group renders the
 * route screens, where success is told by an alert and closing means going back.
 */
import { randomUUID } from 'node:crypto'

import { act, screen, waitFor } from '@testing-library/react-native'

import { answerAlert } from '@test/notices'
import { failNext } from '@test/owner-session'
import { fill, press, renderScreen } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'
import { discountService } from '@/services/domain/discount-service'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { useAppStore } from '@/store/useAppStore'

import { CreateDiscountScreen, EditDiscountScreen } from './DiscountRoutes'
import { DiscountScreen } from './DiscountScreen'

/**
 * The defaults are a 10 percent discount with a passcode; `over` replaces single columns. The
 * catalog is loaded after the row is added, so that the list can show it.
 */
async function shopWithDiscount(over = {}) {
  const shop = await signInToShop()
  const row = { name: 'Summer Sale', type: 'percentage', amount: 10, requires_passcode: true, ...over }
  const id = await shop.add('pos_discounts', { ...row, location_id: shop.locationId })
  await shop.loadCatalog()
  // Writes straight to the table, as another register would, past this app's cache. A refused
  // write throws, so a test cannot go on with an unchanged row.
  const changeElsewhere = (fields: object) =>
    shop.client.from('pos_discounts').update(fields).eq('id', id).throwOnError()
  return { ...shop, id, changeElsewhere }
}

const typedIn = async (label: string) => (await screen.findByLabelText(label)).props.value
/**
 * A form counts as closed once its name field is gone from the screen.
 */
const formCloses = () => waitFor(() => expect(screen.queryAllByLabelText('Discount Name').length).toBe(0))
/**
 * The segment is labelled with the shop's currency symbol, so the label is read from the store.
 */
const pressCurrency = () => press(useAppStore.getState().currencySymbol, 'tab')

// The search text is shared state and would otherwise filter the list of the next test.
beforeEach(() => useAppStore.getState().setSearchQuery(''))

test('a new discount is checked, read with its decimal comma and listed', async () => {
  const shop = await signInToShop()
  await renderScreen(<DiscountScreen />)
  await screen.findByText('No Discounts Yet')
  await press('Create')
  // The name is still empty and the type is still percentage, so one save has to show both
  // problems.
  await fill('Value', '150')
  await press('Save')
  await screen.findByText('Discount name is required')
  await screen.findByText('A percentage cannot be more than 100')
  // The spaces must be trimmed: "Staff" is what the list and the table show below.
  await fill('Discount Name', ' Staff ')
  // One digit after the comma makes it a decimal: 7.5. Compare '1,500' below, which is read as
  // 1500.
  await fill('Value', '7,5')
  await press('Require passcode', 'switch')
  await press('Save')
  await screen.findByRole('button', { name: 'Staff, 7.5%' })
  expect(await shop.read('pos_discounts')).toMatchObject([
    { name: 'Staff', amount: 7.5, requires_passcode: true, apply_after_tax: false },
  ])
})

test('saved again after a lost answer, a discount is stored once, as last entered', async () => {
  const shop = await signInToShop()
  await renderScreen(<DiscountScreen />)
  await press('Create')
  await fill('Discount Name', 'Staff')
  await fill('Value', '5')
  // The backend's own faults strike before the write; this one must strike after it.
  const create = discountService.createDiscount.bind(discountService)
  // Applies to the first save alone; the second one reaches the real method again.
  jest.spyOn(discountService, 'createDiscount').mockImplementationOnce(async (fields) => {
    // Bound before the spy took its place, so this really writes the row.
    await create(fields)
    throw new TypeError('Network request failed')
  })
  await press('Save')
  await answerAlert()
  // The operator was told of a failure, yet the row is there: the state in which a careless retry
  // would store a second one.
  expect(await shop.read('pos_discounts')).toHaveLength(1)
  await fill('Value', '6')
  await press('Save')
  await formCloses()
  // One row with 6: the second save has changed the first row instead of adding another.
  expect(await shop.read('pos_discounts')).toMatchObject([{ name: 'Staff', amount: 6 }])
})

test('a type empties the value and is not worth a question; a switch is', async () => {
  await signInToShop()
  await renderScreen(<DiscountScreen />)
  await press('Create')
  await fill('Value', '5')
  // Opens the choice of types; the option itself is pressed next.
  await press(/^Type/)
  await press(/^Amount/, 'radio')
  // A 5 meant as percent must not turn into a sum of 5.
  expect(await typedIn('Value')).toBe('')
  // With name and value empty, this switch is the one entry that can be lost.
  await press('Require passcode', 'switch')
  await press('Close')
  expect(await answerAlert('Resume')).toMatchObject({ title: 'Unsaved changes' })
  // Switched back, so just the chosen type differs and closing asks nothing.
  await press('Require passcode', 'switch')
  await press('Close')
  await formCloses()
})

test('the list is filtered by the shared search text', async () => {
  await shopWithDiscount()
  // Set before rendering, as if typed on another screen.
  useAppStore.getState().setSearchQuery('tea')
  await renderScreen(<DiscountScreen />)
  await screen.findByText('No Discounts Found')
  // Matches "Summer Sale" despite the spaces and the lower case.
  await fill('Search Discounts', ' sum ')
  await screen.findByText('Summer Sale')
})

test('an open form keeps its entries through a refetch and a failed save', async () => {
  const shop = await shopWithDiscount()
  await renderScreen(<DiscountScreen />)
  await press(/^Summer Sale/)
  await fill('Value', '1,500')
  // Pressed after the value is typed: here, unlike in the create form, a change of type keeps the
  // value.
  await pressCurrency()
  await shop.changeElsewhere({ amount: 20, requires_passcode: false })
  // Refetches while the form is open, which must neither refill nor close it.
  await act(() => queryClient.invalidateQueries({ queryKey: queryKeys.discounts.all() }))
  // An update is tried three times.
  for (let tries = 0; tries < 3; tries++) await failNext(shop.userId, 'POST', 'rpc/change_record')
  await press('Save')
  expect(await answerAlert()).toMatchObject({ message: 'Failed to update discount. Please try again.' })
  expect(await typedIn('Value')).toBe('1,500')
  // The prepared failures are used up by now, so the same entries go through.
  await press('Save')
  await formCloses()
  // Type and value are the operator's. The passcode was not touched in the form, so the
  // colleague's false stands.
  expect(await shop.read('pos_discounts')).toMatchObject([
    { type: 'amount', amount: 1500, requires_passcode: false },
  ])
})

test('a form opened again shows what is stored now, not what was read before', async () => {
  const shop = await shopWithDiscount()
  await renderScreen(<DiscountScreen />)
  await press(/^Summer Sale/)
  expect(await typedIn('Value')).toBe('10')
  await press('Close')
  // The first read, with 10, may still be cached. The form opened next has to wait for a new one.
  await shop.changeElsewhere({ amount: 20 })
  await press(/^Summer Sale/)
  expect(await typedIn('Value')).toBe('20')
})

test('a variable discount is saved without a value, and stays variable', async () => {
  const shop = await shopWithDiscount({ type: 'variable_percentage', amount: null })
  await renderScreen(<DiscountScreen />)
  await press(/^Summer Sale/)
  // The unit changes from percent to money; the prefix that makes the discount variable stays.
  await pressCurrency()
  await press('Save')
  await formCloses()
  expect(await shop.read('pos_discounts')).toMatchObject([{ type: 'variable_amount', amount: null }])
})

test('a deleted discount leaves the list', async () => {
  const shop = await shopWithDiscount()
  await renderScreen(<DiscountScreen />)
  await press(/^Summer Sale/)
  await press('Delete Discount')
  expect((await answerAlert('Delete')).message).toContain('"Summer Sale"')
  await formCloses()
  await screen.findByText('No Discounts Yet')
  // The row is kept and merely switched off.
  expect(await shop.read('pos_discounts')).toMatchObject([{ is_active: false }])
})

describe('by address', () => {
  test('a discount is created, and the screen goes back', async () => {
    await signInToShop()
    const { router } = await renderScreen(<CreateDiscountScreen />)
    await fill('Discount Name', 'Staff')
    await fill('Value', '5')
    await press('Save')
    expect(await answerAlert()).toEqual({ title: 'Success', message: 'Discount created successfully' })
    // Exactly once: a second call would leave the screen below as well.
    expect(router.back).toHaveBeenCalledTimes(1)
  })

  // The first case has no id at all; the second has a well-formed id that belongs to no discount.
  test.each([
    { params: undefined, message: 'Discount ID not found.' },
    { params: { discountId: randomUUID() }, message: 'Discount not found' },
  ])('"$message" goes back', async ({ params, message }) => {
    await signInToShop()
    const { router } = await renderScreen(<EditDiscountScreen />, { params })
    expect(await answerAlert()).toEqual({ title: 'Error', message })
    expect(router.back).toHaveBeenCalledTimes(1)
  })

  test('an operator who may only read changes nothing', async () => {
    const shop = await shopWithDiscount()
    // Taken before anything is tried, to be compared with the table at the end.
    const before = await shop.read('pos_discounts')
    await workAs({ inventory: { read: true } })
    const { rerender } = await renderScreen(<EditDiscountScreen />, { params: { discountId: shop.id } })
    const isRefused = async (button: string) => {
      await press(button)
      expect(await answerAlert()).toMatchObject({ title: 'Access Restricted' })
    }
    await fill('Value', '99')
    await isRefused('Save')
    await isRefused('Delete Discount')
    await rerender(<DiscountScreen />)
    expect(await screen.findByText('View Only')).toBeTruthy()
    await rerender(<CreateDiscountScreen />)
    // These entries are valid, so it is the permission and not a form rule that stops the save.
    await fill('Discount Name', 'Mine')
    await fill('Value', '99')
    await isRefused('Save')
    expect(await shop.read('pos_discounts')).toEqual(before)
  })
})
