import { act, screen, userEvent, waitFor } from '@testing-library/react-native'
import type { ReactElement } from 'react'
import { Text } from 'react-native'

import { holdAnswers } from '@test/late-answers'
import { answerAlert } from '@test/notices'
import { fill, press, renderScreen, TABLET } from '@test/render-screen'
import { type Shop, signInToShop } from '@test/shop'

import { ForgotPassword } from './auth/ForgotPassword'
import { CreateDiscountScreen } from './discounts/DiscountRoutes'
import { ExpenseScreen } from './expenses/ExpenseScreen'
import { Items } from './items/Items'

interface Deletion {
  arrange: (shop: Shop) => Promise<unknown>
  shown: ReactElement
  /** Opens the form of the record with this name. */
  open: (name: string) => Promise<void>
  remove: () => Promise<unknown>
  table: string
  /** What leaves the form while its record is being deleted. */
  leave: () => Promise<void>
  field: string
}

const DELETIONS: Record<string, Deletion> = {
  item: {
    async arrange(shop) {
      for (const name of ['Cola', 'Tea']) {
        const item_id = await shop.add('pos_items', { name, location_id: shop.locationId })
        await shop.add('pos_variations', { item_id, price: 500, location_id: shop.locationId })
      }
      await shop.loadCatalog()
    },
    shown: <Items />,
    open: (name) => press(new RegExp(`^${name}`)),
    remove: () => press('Delete Item').then(() => press('Confirm delete')),
    table: 'pos_items',
    leave: () => press('Close'),
    field: 'Item name',
  },
  vendor: {
    async arrange({ add, userId, locationId }) {
      for (const name of ['Cola', 'Tea'])
        await add('pos_vendors', { name, profile_id: userId, location_id: locationId })
    },
    shown: <ExpenseScreen />,
    async open(name) {
      await press('Vendors', 'tab')
      await press(new RegExp(`^${name}`))
      await press('Edit')
    },
    remove: () => press('Delete vendor').then(() => answerAlert('Delete')),
    table: 'pos_vendors',
    leave: () => press('Close'),
    field: 'Vendor name',
  },
}

test.each(Object.entries(DELETIONS))(
  'over a slow line, the end of a deletion closes no form of another %s',
  async (_, { arrange, shown, open, remove, table, leave, field }) => {
    const shop = await signInToShop()
    await arrange(shop)
    await renderScreen(shown, { size: TABLET })
    await open('Tea')
    await screen.findByLabelText(field)
    const { whenAsked, release } = holdAnswers(table)
    await remove()
    await act(whenAsked)
    await leave()
    await open('Cola')
    await fill(field, 'Cola light')
    await act(async () => release())
    await screen.findByText(/deleted successfully/)
    await waitFor(() => expect(screen.getByLabelText(field).props.value).toBe('Cola light'))
  },
)

interface Work {
  shown: ReactElement
  begin: (shop: Shop) => Promise<void>
  /** What is asked of the backend. */
  request: string
  /** What is said at its end. */
  told: RegExp
}

const WORKS: Record<string, Work> = {
  'the mail with a code': {
    shown: <ForgotPassword />,
    async begin({ email }) {
      await fill('Email', email)
      await press('Send instructions')
    },
    request: 'otp',
    told: /^A verification code has been sent/,
  },
  'a new discount': {
    shown: <CreateDiscountScreen />,
    async begin() {
      await fill('Discount Name', 'Staff')
      await fill('Value', '10')
      await press('Save')
    },
    request: 'pos_discounts',
    told: /^Discount created/,
  },
}

test.each(Object.entries(WORKS))(
  'who has left the screen is taken nowhere when %s is done',
  async (_, { shown, begin, request, told }) => {
    const shop = await signInToShop()
    const { router, rerender } = await renderScreen(shown)
    const { whenAsked, release } = holdAnswers(request)
    await begin(shop)
    await act(whenAsked)
    rerender(<Text>Sale</Text>)
    await act(async () => release())
    await screen.findByText(told)
    expect([router.push, router.back].flatMap(({ mock }) => mock.calls)).toEqual([])
  },
)

test('a form that is being saved takes no more entries: it would close over them', async () => {
  const shop = await signInToShop()
  await renderScreen(<CreateDiscountScreen />)
  await fill('Discount Name', 'Staff')
  await fill('Value', '10')
  const { whenAsked, release } = holdAnswers('pos_discounts')
  await press('Save')
  await act(whenAsked)
  await userEvent.setup().type(screen.getByLabelText('Value'), '5')
  expect(screen.getByLabelText('Value').props.value).toBe('10')
  release()
  expect(await answerAlert()).toMatchObject({ title: 'Success' })
  expect(await shop.read('pos_discounts')).toMatchObject([{ amount: 10 }])
})
