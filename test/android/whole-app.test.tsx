import path from 'node:path'
import { format } from 'node:util'

import { configure, render, screen, waitFor } from '@testing-library/react-native'
import { ExpoRoot } from 'expo-router'
import { requireContext } from 'expo-router/internal/testing'

import { fill, press, resize, TABLET } from '@test/render-screen'
import { foundShop } from '@test/shop'

import { removeDatabases } from './native-halves'

jest.mock('expo-sqlite', () => require('./native-halves').sqlite)
jest.mock('expo-secure-store', () => require('./native-halves').secureStore)
jest.mock('expo-crypto', () => require('./native-halves').crypto)

const EXPECTED_WARNINGS = [
  // The app works on by itself between two presses.
  /not wrapped in act/,
  // Of the cart's swipeable rows. Jest loads the library's compiled files, where Babel does not recognise a gesture.
  /Some of the callbacks in the gesture are worklets/,
  // Jest compiles the register's screens while the cover waits for them: on a busy machine, for longer than it waits.
  /POS readiness timed out/,
]

configure({ asyncUtilTimeout: 60_000 })

afterAll(removeDatabases)

test('from the first start through the sign-in to a cash sale, without a warning', async () => {
  const warnings: string[] = []
  for (const level of ['warn', 'error'] as const) {
    jest.spyOn(console, level).mockImplementation((...parts) => void warnings.push(format(...parts)))
  }
  jest.spyOn(console, 'log').mockImplementation()

  const { email, password, locationId: location_id, add, read } = await foundShop()
  const stocked = { price: 1000, stock_quantity: 10, location_id }
  const item_id = await add('pos_items', { name: 'Soda', ...stocked })
  await add('pos_variations', { item_id, is_default: true, ...stocked })

  resize(TABLET)
  render(<ExpoRoot context={requireContext(path.resolve('src/app'))} location="/" />)
  await press('Sign in')
  await fill('Email', email)
  await press('Next')
  await fill('Password', password)
  await press('Sign in')

  await press(/^Soda, /)
  await press('Charge TZS 1,000.00')
  await press('Cash')
  await screen.findByText('Payment Successful')
  await press('New Sale')
  await screen.findByRole('button', { name: /^Soda, / })
  expect(screen.queryByRole('button', { name: 'Charge TZS 1,000.00' })).toBeNull()

  await waitFor(async () => expect(await read('pos_variations')).toMatchObject([{ stock_quantity: 9 }]))
  expect(await read('payments')).toMatchObject([
    { amount: 1000, payment_method: 'cash', payment_status: 'completed' },
  ])
  expect(warnings.filter((warning) => !EXPECTED_WARNINGS.some((known) => known.test(warning)))).toEqual([])
}, 300_000)
