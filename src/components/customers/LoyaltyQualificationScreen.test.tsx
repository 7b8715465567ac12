import { act, screen } from '@testing-library/react-native'

import { goOnline } from '@test/owner-session'
import { press, renderScreen } from '@test/render-screen'
import { signInToShop } from '@test/shop'

import { SALE_SCREEN } from '@/constants/routes'
import { storeCashPaymentInfo } from '@/services/domain/payments/record-sale'

import { LoyaltyQualificationScreen } from './LoyaltyQualificationScreen'

beforeEach(() => {
  for (const level of ['log', 'warn', 'error'] as const) jest.spyOn(console, level).mockImplementation()
})
afterEach(() => act(goOnline))

/** A gold customer with 100 points, who earns one for every 100 spent and half as many again. */
async function aLoyalShop() {
  const { add, locationId: location_id } = await signInToShop()
  const program_id = await add('loyalty_programs', {})
  await add('loyalty_rules', { program_id, rule_type: 'spend', points_value: 1, spend_amount: 100 })
  const promotion = { program_id, promotion_type: 'multiplier_points', multiplier_value: 1.5 }
  const promotion_id = await add('loyalty_promotions', promotion)
  await add('loyalty_promotion_locations', { promotion_id, location_id })
  const customerId = await add('customers', { first_name: 'Zawadi', location_id })
  await add('customer_loyalty_wallets', {
    customer_id: customerId,
    points_balance: 100,
    lifetime_earned: 400,
    current_tier_id: await add('loyalty_tiers', { program_id, name: 'Gold' }),
  })
  return async (amount: number, hasCustomer = true) =>
    (await storeCashPaymentInfo({ amount, reference: 'REZ1', ...(hasCustomer && { customerId }) })).id
}

const open = (paymentId: number | string, amount: number | string) =>
  renderScreen(<LoyaltyQualificationScreen />, { params: { paymentId: `${paymentId}`, amount: `${amount}` } })

const expectFacts = (...facts: string[]) => {
  for (const fact of facts) expect(screen.root).toHaveTextContent(fact, { exact: false })
}

test('the points of a sale are shown, and "Done" leads to the next sale', async () => {
  const sell = await aLoyalShop()
  const { router } = await open(await sell(700), 700)
  await screen.findByText('Qualified')
  expectFacts('Points earned11', 'Base points7', 'Bonus points3.5', 'Current balance111')
  expectFacts('Lifetime earned411', 'TierGold', 'Purchase amountTZS 700.00')
  await press('Done')
  expect(router.dismissTo).toHaveBeenCalledWith(SALE_SCREEN)
})

test.each([
  { hasCustomer: true, reason: /no points were earned for this purchase/, balance: 100 },
  { hasCustomer: false, reason: /No customer was attached/, balance: 0 },
])('a sale without points says why: $reason', async ({ hasCustomer, reason, balance }) => {
  const sell = await aLoyalShop()
  await open(await sell(50, hasCustomer), 50)
  await screen.findByText(reason)
  expectFacts('Not qualified', 'Points earned0', `Current balance${balance}`)
})

test('an address without a payment shows no result', async () => {
  await signInToShop()
  await open('x', 'y')
  await screen.findByText('No loyalty result available.')
  expectFacts('Not qualified', 'No tier', 'TZS 0.00')
})

test('points that cannot be booked yet are not shown as none, and come with a retry', async () => {
  const sell = await aLoyalShop()
  const realFetch = fetch
  const outage = jest
    .spyOn(globalThis, 'fetch')
    .mockImplementation((url, request) =>
      String(url).includes('accrue_loyalty_points')
        ? Promise.reject(new TypeError('Network request failed'))
        : realFetch(url, request),
    )
  await open(await sell(700), 700)
  await screen.findByRole('button', { name: /try again/i })
  expect(screen.queryAllByText('Not qualified').length).toBe(0)
  outage.mockRestore()
  await press(/try again/i)
  await screen.findByText('Qualified')
  expectFacts('Current balance111')
})

test('at the end of a sale, "Skip" and the arrow lead back and there is no "Done"', async () => {
  const sell = await aLoyalShop()
  const onSkip = jest.fn()
  const paymentId = await sell(700)
  const { router } = await renderScreen(
    <LoyaltyQualificationScreen onSkip={onSkip} paymentIdOverride={paymentId} amountOverride={700} />,
  )
  await screen.findByText('Qualified')
  await press('Skip')
  await press('Go back')
  expect(onSkip).toHaveBeenCalledTimes(2)
  expect([router.back.mock.calls, screen.queryAllByText('Done').length]).toEqual([[], 0])
})
