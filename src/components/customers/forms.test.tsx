/*
 * Drives the customer forms, the contact import and the code picker as a user would, then compares
 * alerts, callbacks and stored customers. Failures, lost answers and refused permissions are
 * arranged just before the step they should meet. Most tests sign in to a shop first and end by
 * reading its customers back, so they check what was stored and not only what was shown.
 */
import { screen, waitFor } from '@testing-library/react-native'

import { loseAnswers } from '@test/lost-answers'
import { answerAlert } from '@test/notices'
import { failNext } from '@test/owner-session'
import { fill, press, renderScreen } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'

import { addressBook } from '@/services/platform/device/contacts.node'
import { permissionState } from '@/services/platform/device/permissions.node'
import { toKenyanNumber } from '@/services/domain/payments/kenya/phone'
import { appEvents } from '@/services/platform/events'

import { CountryCodePicker } from './CountryCodePicker'
import { CreateCustomerScreen } from './CreateCustomerScreen'
import { ImportContactsScreen } from './ImportContactsScreen'
import { NewCustomerModal } from './NewCustomerModal'

// Permissions and address book are module state that tests change, so both are set anew each time.
// The entries cover a number with 00 in front, a contact without numbers, and one with neither a
// name nor a usable number.
beforeEach(() => {
  permissionState.refused = []
  addressBook.entries = [
    { id: '1', name: 'Zawadi wa Ngowi', phoneNumbers: ['00255 765 118', '0700'] },
    { id: '2', name: 'Asha', phoneNumbers: ['0754 210'] },
    { id: '3', name: 'No Phone', phoneNumbers: [] },
    { id: '4', name: null, phoneNumbers: [''] },
  ]
})

/**
 * Gives both names and a phone number, which is enough to satisfy the rules of either form.
 */
async function fillNeema() {
  await fill('First Name', 'Neema')
  await fill('Last Name', 'Mushi')
  await fill('Phone Number', '754 210')
}

test('after a failed load there is nothing to save; an unchanged form keeps what is stored', async () => {
  const shop = await signInToShop()
  const stored = { first_name: 'Neema', last_name: 'Mushi', email: 'n@example.com', birthday: '1988-04-12' }
  const customerId = await shop.add('customers', stored)
  // Set before rendering, so that the screen's first load of the customer is the request that
  // fails.
  await failNext(shop.userId, 'GET', 'customers')
  const onClose = jest.fn()
  await renderScreen(<CreateCustomerScreen onClose={onClose} />, { params: { customerId } })
  expect(await answerAlert()).toMatchObject({ message: 'Failed to load customer data' })
  expect(screen.queryByText('Update customer')).toBeNull()

  await press('Try Again')
  // The stored date is 1988-04-12, so month 13 makes a date that does not exist and the save is
  // held back. Typing 4 brings the old month back, and saving pads it to 04.
  await fill('MM', '13')
  await press('Update customer')
  await screen.findByText('This date does not exist')
  await fill('MM', '4')
  await press('Update customer')
  await waitFor(() => expect(onClose).toHaveBeenCalled())
  // The null phone shows that a customer without a number does not come out of the form with a
  // bare dialling code.
  expect(await shop.read('customers')).toMatchObject([{ ...stored, phone_number: null }])
})

test('the short form keeps its entries at a failure, then announces one customer', async () => {
  const shop = await signInToShop()
  // The event, the id given to the caller and the closing land in one list, so their order can be
  // compared at the end.
  const steps: string[] = []
  const stop = appEvents.on('CUSTOMER_CREATED', () => void steps.push('event'))
  await renderScreen(
    <NewCustomerModal
      visible
      onCustomerCreated={({ id }) => steps.push(id)}
      onClose={() => steps.push('closed')}
    />,
  )
  await fillNeema()
  // Only the next POST is refused. The second press of Save then succeeds with nothing typed
  // again, which shows that the entries were kept.
  await failNext(shop.userId, 'POST', 'customers', 400)
  await press('Save')
  expect(await answerAlert()).toMatchObject({ message: 'Failed to save customer data' })
  await press('Save')
  await screen.findByText('Customer created successfully')
  stop()
  const customers = await shop.read('customers')
  expect(customers).toMatchObject([{ phone_number: '+255 754 210', country: 'Tanzania, United Republic of' }])
  // One event, one id and one closing, in this order: the failed attempt added no step of its own.
  expect(steps).toEqual(['event', customers[0].id, 'closed'])
})

test('the short form closes for the import only when contacts may be read', async () => {
  await signInToShop()
  const onClose = jest.fn()
  const { router } = await renderScreen(<NewCustomerModal visible onClose={onClose} />)
  // Refuses by the permission's Android name. Emptying the list later lets the second press
  // through in the same rendered form.
  permissionState.refused = ['android.permission.READ_CONTACTS']
  await press('Import from contacts')
  expect(await answerAlert()).toMatchObject({ title: 'Permission Denied' })
  expect(onClose).not.toHaveBeenCalled()
  permissionState.refused = []
  await press('Import from contacts')
  await waitFor(() => expect(router.push).toHaveBeenCalledWith('/(auth)/(modals)/import-contacts'))
  expect(onClose).toHaveBeenCalled()
})

test.each([
  { button: 'Create customer', shown: <CreateCustomerScreen />, prepare: fillNeema },
  { button: 'Import (1)', shown: <ImportContactsScreen />, prepare: () => press(/Asha/, 'checkbox') },
])('"$button" writes nothing for one who may only read', async ({ button, shown, prepare }) => {
  const shop = await signInToShop()
  // With reading allowed, the screen can still be filled in, and it is the button that must be
  // stopped.
  await workAs({ customers: { read: true } })
  await renderScreen(shown)
  await prepare()
  await press(button)
  expect(await answerAlert()).toMatchObject({ title: 'Access Restricted' })
  expect(await shop.read('customers')).toEqual([])
})

test.each([
  { button: 'Save', shown: <NewCustomerModal visible onClose={jest.fn()} /> },
  { button: 'Create customer', shown: <CreateCustomerScreen /> },
])('"$button" enters a customer for whoever sells', async ({ button, shown }) => {
  const shop = await signInToShop()
  // In contrast to the read-only rights in the test before, the staff role can create customers
  // from both forms.
  await workAs('staff')
  await renderScreen(shown)
  await fillNeema()
  await press(button)
  // The read is repeated until the customer is there, as the save may still be running when the
  // press returns.
  await waitFor(async () => expect(await shop.read('customers')).toHaveLength(1))
})

test('ticked contacts are imported by name, also those hidden by the search; a failure stops none', async () => {
  const shop = await signInToShop()
  await renderScreen(<ImportContactsScreen />)
  await screen.findByText('3 Contacts Found')
  // All three are ticked before the search narrows the list. The entry without a name goes by
  // Unknown.
  for (const name of [/Zawadi/, /Asha/, /Unknown/]) await press(name, 'checkbox')
  // Only `00255 765 118` contains 765, so one contact stays in view while the button still counts
  // three ticks.
  await fill('Search contacts...', '765')
  await screen.findByText('1 Contacts Found')
  // One of three creations fails, hence 2 and 1 in the message. Unknown and Zawadi are found
  // below, which leaves Asha as the one that failed.
  await failNext(shop.userId, 'POST', 'customers', 400)
  await press('Import (3)')
  expect(await answerAlert()).toEqual({
    title: 'Import Completed With Errors',
    message: 'Successfully imported 2 contacts. Failed to import 1 contacts.',
  })
  expect(await shop.read('customers', { first_name: 'Unknown' })).toMatchObject([{ phone_number: null }])
  // The first word becomes the first name and the rest the last name. The number loses its spaces,
  // and its leading 00 turns into a plus sign.
  expect(await shop.read('customers', { first_name: 'Zawadi' })).toMatchObject([
    { last_name: 'wa Ngowi', phone_number: '+255765118' },
  ])
})

test('a shop in Kenya has Kenyan customers, whose phones M-Pesa can ask', async () => {
  const shop = await signInToShop({ country_id: 'KE' })
  addressBook.entries = [{ id: '1', name: 'Wanjiku Kamau', phoneNumbers: ['0712 345 678'] }]
  const { rerender } = await renderScreen(<ImportContactsScreen />)
  await press(/Wanjiku/, 'checkbox')
  await press('Import (1)')
  expect(await answerAlert()).toMatchObject({ title: 'Import Successful' })

  // Takes the place of the import screen in the same shop, so that an imported and a typed number
  // can be compared.
  await rerender(<NewCustomerModal visible onClose={jest.fn()} />)
  await fill('First Name', 'Otieno')
  await fill('Last Name', 'Odhiambo')
  await fill('Phone Number', '0722 915 004')
  await press('Save')
  await screen.findByText('Customer created successfully')

  const customers = await shop.read('customers')
  // Both local numbers must convert to the international form: 0722 915 004 gives 254722915004,
  // with 254 in place of the 0. Sorting makes the check independent of the order in which
  // customers are read.
  expect(customers.map(({ phone_number }) => toKenyanNumber(phone_number)).sort()).toEqual([
    '254712345678',
    '254722915004',
  ])
  expect(customers).toContainEqual(expect.objectContaining({ first_name: 'Otieno', country: 'Kenya' }))
})

test('a contact that was stored, and its answer lost, is neither called failed nor stored twice', async () => {
  const shop = await signInToShop()
  await renderScreen(<ImportContactsScreen />)
  await press(/Asha/, 'checkbox')
  // The customer is stored, but the app does not get the answer. The import must still report
  // success.
  const stop = loseAnswers('POST', 'customers', 1)
  await press('Import (1)')
  expect(await answerAlert()).toMatchObject({ title: 'Import Successful' })
  stop()
  // A single customer shows that a creation whose answer was lost did not lead to a second record.
  expect(await shop.read('customers')).toHaveLength(1)
})

test('the code picker keeps its search until a code is chosen', async () => {
  const onSelect = jest.fn()
  await renderScreen(<CountryCodePicker selectedCountryCode="+49" onSelect={onSelect} />)
  await press('Country code, +49')
  await fill('Search country or code', 'k')
  await press('Close')
  // No search is typed this time. Two choices instead of the whole list show that the `k` survived
  // closing.
  await press('Country code, +49')
  expect(await screen.findAllByRole('radio')).toHaveLength(2)
  await press('United Kingdom, +44', 'radio')
  expect(onSelect).toHaveBeenCalledWith('+44')
  // The label still says +49 because the test never changes the prop. Tanzania has no k in its
  // name, so finding it shows that the choice cleared the search.
  await press('Country code, +49')
  await screen.findByText('Tanzania')
})
