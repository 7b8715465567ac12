/*
 * Tests creating, editing and deleting vendors through the rendered forms, and checks the rows
 * that the test shop holds afterwards. Each test starts signed in to a shop, which the helpers
 * share along with one onClose mock. Tests of the edit form first call edit, which stores a
 * vendor, selects it and renders the form. Some tests refuse a request or lose its answer, to see
 * that the form stays open and that a repeated save adds no second row.
 */
import { screen, waitFor } from '@testing-library/react-native'
import { loseAnswers } from '@test/lost-answers'
import { alerts, answerAlert } from '@test/notices'
import { failNext } from '@test/owner-session'
import { fill, press, renderScreen } from '@test/render-screen'
import { type Shop, signInToShop, workAs } from '@test/shop'

import { useVendors } from '@/hooks/queries/useExpenses'
import { expenseService } from '@/services/domain/expense-service'
import { useExpenseStore } from '@/store/useExpenseStore'
import { useLocationStore } from '@/store/useLocationStore'
import type { NewVendor } from '@/types/expense'

import { CreateExpenseModal } from '../bill/BillForm'
import { CreateVendorModal } from './CreateVendorModal'
import { EditVendorModal } from './EditVendorModal'

let shop: Shop
const onClose = jest.fn()
/**
 * Waits because saving and deleting are asynchronous. Closing twice fails as well.
 */
const closed = () => waitFor(() => expect(onClose).toHaveBeenCalledTimes(1))

beforeEach(async () => {
  // The mock outlives each test, so earlier calls would spoil the count in closed.
  onClose.mockClear()
  jest.spyOn(console, 'error').mockImplementation()
  shop = await signInToShop()
})

/**
 * Takes the vendor from the store instead of a fixed prop, so that a saved change reaches the form
 * and a cleared selection removes it.
 */
function SelectedVendor() {
  useVendors()
  const vendor = useExpenseStore((state) => state.selectedVendor)
  return vendor && <EditVendorModal vendor={vendor} presentation="embedded" onClose={onClose} />
}

/**
 * Selects before rendering, as SelectedVendor shows nothing without a selection. Given fields are
 * spread last, so a name among them replaces "Dairy".
 */
async function edit(fields: Partial<NewVendor> = {}) {
  const { userId, locationId } = shop
  const vendor = await expenseService.createVendor({ name: 'Dairy', ...fields }, userId, locationId, userId)
  useExpenseStore.getState().setSelectedVendor(vendor)
  await renderScreen(<SelectedVendor />)
  return vendor
}

test('a vendor needs a name, stays in the form after a refusal, and is stored trimmed at this location', async () => {
  await renderScreen(<CreateVendorModal onClose={onClose} />)
  // Spaces alone trim to nothing, so the save is held back and no row appears.
  await fill('Vendor name', '   ')
  await press('Save vendor')
  expect(await shop.read('pos_vendors')).toEqual([])

  await fill('Vendor name', ' Dairy ')
  await press('Address and phone number (optional)')
  await fill('Phone number', ' 0754 ')
  // Collapsing takes the phone field off the screen. Its value must still be saved, which the
  // "0754" below confirms.
  await press('Address and phone number (optional)')
  // Refuses a single insert: the first press fails and the second, with nothing typed again, goes
  // through.
  await failNext(shop.userId, 'POST', 'pos_vendors')
  await press('Save vendor')
  await screen.findByText('Error')
  expect(onClose).not.toHaveBeenCalled()

  await press('Save vendor')
  await closed()
  await screen.findByText('Vendor has been created successfully')
  expect(await shop.read('pos_vendors')).toMatchObject([
    { name: 'Dairy', phone: '0754', email: null, address: null, location_id: shop.locationId },
  ])
})

test('saved again after a lost answer, a vendor is stored once, as last entered', async () => {
  await renderScreen(<CreateVendorModal onClose={onClose} />)
  await fill('Vendor name', 'Diary')
  // The vendor may be stored although the form reports an error, so the next save must not add
  // another.
  const reconnect = loseAnswers('POST', 'pos_vendors')
  await press('Save vendor')
  await screen.findByText('Error')
  reconnect()
  // The corrected name shows that the second save really lands: a retry that was merely ignored
  // would leave "Diary".
  await fill('Vendor name', 'Dairy')
  await press('Save vendor')
  await closed()
  expect(await shop.read('pos_vendors')).toMatchObject([{ name: 'Dairy' }])
})

test('without a location nothing is sent', async () => {
  useLocationStore.setState({ currentLocation: null })
  await renderScreen(<CreateVendorModal onClose={onClose} />)
  await fill('Vendor name', 'Dairy')
  await press('Save vendor')
  await screen.findAllByText('Missing profile or location information')
  expect(await shop.read('pos_vendors')).toEqual([])
})

test('what is emptied is stored as none, and the rest stays', async () => {
  await edit({ email: 'milk@example.com', phone: '0754', address: 'Mwenge', default_category: 'inventory' })
  await fill('Email', '')
  // A space and an empty field must both end as null. The address is left alone, and
  // default_category is not a field of the form, so both must survive.
  await fill('Phone number', ' ')
  await press('Save vendor')
  await closed()

  const stored = { email: null, phone: null, address: 'Mwenge', default_category: 'inventory' }
  expect(await shop.read('pos_vendors')).toMatchObject([stored])
  // The selection in the store has to follow the row, or the open form would go on from old
  // values.
  expect(useExpenseStore.getState().selectedVendor).toMatchObject(stored)
})

test('a bill stops asking for the bank account once it is entered in the form that it leads to', async () => {
  await shop.add('pos_vendors', { name: 'Dairy', location_id: shop.locationId })
  await renderScreen(<CreateExpenseModal onClose={onClose} />)
  await press('Vendor, Vendor')
  await press('Dairy', 'radio')
  await screen.findByText('Vendor does not have a bank account added.')
  await press('Add vendor account details')
  await press('Vendor bank account details (optional)')
  await fill('Account name', 'Dairy Ltd')
  // Only the outer spaces go; the one inside the number is kept.
  await fill('Account number', ' 0150 2233 ')
  await fill('Bank', 'CRDB')
  await press('Save vendor')
  // The bill has to notice the new account by itself, as the vendor is not picked again.
  await waitFor(() => expect(screen.queryByText('Vendor does not have a bank account added.')).toBeNull())
  expect(await shop.read('pos_vendors')).toMatchObject([
    { bank_account_name: 'Dairy Ltd', bank_account_number: '0150 2233', bank_name: 'CRDB' },
  ])
})

test('a vendor is deleted after a question, and leaves the selection', async () => {
  await edit()
  await press('Delete vendor')
  // Cancelling comes first, to show that the row outlives a declined question.
  expect(await answerAlert('Cancel')).toEqual({
    title: 'Delete Vendor',
    message: 'Are you sure you want to delete Dairy? This action cannot be undone.',
  })
  expect(await shop.read('pos_vendors')).toHaveLength(1)

  await press('Delete vendor')
  await answerAlert('Delete')
  await closed()
  expect(await shop.read('pos_vendors')).toEqual([])
  expect(useExpenseStore.getState()).toMatchObject({ vendors: [], selectedVendor: null })
})

test('a vendor with bills stays, and the user is told why', async () => {
  const { id } = await edit()
  // The bill refers to the vendor by vendor_id, which is what makes the deletion fail.
  await shop.add('pos_expenses', { vendor_id: id, amount: 5 })
  await press('Delete vendor')
  await answerAlert('Delete')
  await screen.findByText('A vendor with bills cannot be deleted.')
  expect(onClose).not.toHaveBeenCalled()
})

test('a cashier may not delete a vendor', async () => {
  await workAs('cashier')
  await edit()
  await press('Delete vendor')
  // The list must match in full, so the refusal is the one alert and the delete question did not
  // appear.
  expect(alerts()).toMatchObject([{ title: 'Access Restricted' }])
})
