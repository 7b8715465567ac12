import { screen, waitFor } from '@testing-library/react-native'
import type { ReactElement } from 'react'

import { alerts, answerAlert } from '@test/notices'
import { fill, press, renderScreen, TABLET } from '@test/render-screen'
import { type Shop, signInToShop, workAs } from '@test/shop'

import { CustomersScreen } from './customers/CustomersScreen'
import { ExpenseScreen } from './expenses/ExpenseScreen'
import { SettingsScreen } from './settings/SettingsScreen'
import { TeamScreen } from './team/TeamScreen'

interface ListBesideForm {
  arrange?: (shop: Shop) => Promise<unknown>
  shown: ReactElement
  /** What is pressed to open the form. */
  open: string
  field: string
  /** What takes its place. */
  row: string | RegExp
}

const LISTS: Record<string, ListBesideForm> = {
  bill: {
    async arrange({ add, userId, locationId }) {
      const place = { profile_id: userId, location_id: locationId }
      const vendor_id = await add('pos_vendors', { name: 'Gas Works', ...place })
      await add('pos_expenses', { vendor_id, amount: 300, category: 'rent', expense_type: 'opex', ...place })
    },
    shown: <ExpenseScreen />,
    open: 'Add bill',
    field: 'Bill amount',
    row: /^Gas Works/,
  },
  customer: {
    arrange: ({ add, locationId }) =>
      add('customers', { first_name: 'Neema', last_name: 'Mushi', location_id: locationId }),
    shown: <CustomersScreen />,
    open: 'Create Customer',
    field: 'First Name',
    row: /^Neema Mushi/,
  },
  'team member': {
    arrange: () => workAs('manager', 'Max'),
    shown: <TeamScreen />,
    open: 'Add Member',
    field: 'Preferred name',
    row: /^Max/,
  },
  account: {
    shown: <SettingsScreen />,
    open: 'Account',
    field: 'Business Name',
    row: 'Tickets',
  },
}

test.each(Object.entries(LISTS))(
  'a tap in the list asks before the entries of a %s are gone, and only then',
  async (_, { arrange, shown, open, field, row }) => {
    const shop = await signInToShop()
    await arrange?.(shop)
    await renderScreen(shown, { size: TABLET })
    const expectNoForm = () => waitFor(() => expect(screen.queryAllByLabelText(field)).toHaveLength(0))

    await press(open)
    await screen.findByLabelText(field)
    await press(row)
    await expectNoForm()
    expect(alerts()).toEqual([])

    await press(open)
    await fill(field, 'Half of it')
    await press(row)
    expect(await answerAlert('Keep editing')).toMatchObject({ title: 'Discard changes?' })
    expect(screen.getByLabelText(field).props.value).toBe('Half of it')
    await press(row)
    await answerAlert('Discard')
    await expectNoForm()
  },
)
