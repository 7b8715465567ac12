import { failNext, goOffline, goOnline } from '@test/owner-session'
import { signInToShop } from '@test/shop'

import { syncPendingOfflinePayments } from '../payments/offline-payment-sync'
import { recordMorePaymentOption, storeCardPaymentInfo, storeCashPaymentInfo } from '../payments/record-sale'
import { processLoyaltyForCompletedPayment, settleLoyalty } from './accrual'
import { type LoyaltyPromotion, type LoyaltyRule, pointsOf } from './points'
import { getLoyaltyQualificationByPayment } from './qualification'

const madeAt = '2026-03-01T12:00:00.000Z'
const tea = (quantity: number) => ({ itemId: 'tea', categoryId: 'drinks', quantity })
const visit = { rule_type: 'visit', points_value: 7 }
const always = { eligibility_type: 'all_items_categories' }
const five = { ...always, promotion_type: 'bonus_points', bonus_points: 5 }
const times = (multiplier_value: number) => ({
  ...always,
  promotion_type: 'multiplier_points',
  multiplier_value,
})

test.each<[string, LoyaltyRule[], LoyaltyPromotion[], number, number]>([
  ['whole steps of spending', [{ rule_type: 'spend', points_value: 2, spend_amount: 100 }], [], 8, 0],
  ['spending without a step', [{ rule_type: 'spend', points_value: 2 }], [], 998, 0],
  [
    'lines of an item add up',
    [{ rule_type: 'item', item_id: 'tea', points_value: 4, min_quantity: 3 }],
    [],
    12,
    0,
  ],
  [
    'too few of a category',
    [{ rule_type: 'category', category_id: 'drinks', points_value: 4, min_quantity: 4 }],
    [],
    0,
    0,
  ],
  ['each multiplier counts from the base', [visit], [times(1.5), times(2)], 7, 10.5],
  ['a half stays a half', [{ ...visit, points_value: 50 }], [times(1.15)], 50, 7.5],
  ['a promotion holds to its last moment', [], [{ ...five, ends_at: madeAt }], 0, 5],
  ['one that begins later', [], [{ ...five, starts_at: '2026-03-02T00:00:00Z' }], 0, 0],
  ['below the minimum', [], [{ ...five, minimum_spend: 500 }], 0, 0],
  [
    'for other items',
    [],
    [{ ...five, eligibility_type: 'specific_items', items: [{ item_id: 'soda' }] }],
    0,
    0,
  ],
])('points: %s', (_why, rules, promotions, base, bonus) => {
  expect(pointsOf({ amount: 499, lines: [tea(1), tea(2)], madeAt }, rules, promotions)).toEqual({
    base,
    bonus,
  })
})

async function aLoyalShop() {
  const shop = await signInToShop()
  const wide = await shop.add('loyalty_programs', {})
  await shop.add('loyalty_rules', { program_id: wide, rule_type: 'visit', points_value: 1000 })
  const program_id = await shop.add('loyalty_programs', { location_id: shop.locationId })
  await shop.add('loyalty_rules', { program_id, rule_type: 'spend', points_value: 1, spend_amount: 100 })
  const promotion_id = await shop.add('loyalty_promotions', { program_id, ...times(1.5) })
  await shop.add('loyalty_promotion_locations', { promotion_id, location_id: shop.locationId })
  await shop.add('loyalty_promotions', { program_id, ...five })
  const customerId = await shop.add('customers', { first_name: 'Zawadi', location_id: shop.locationId })
  const sell = (reference: string) => storeCashPaymentInfo({ amount: 700, reference, customerId })
  const balance = async () => (await shop.read('customer_loyalty_wallets'))[0]?.points_balance
  return { ...shop, customerId, sell, balance }
}

afterEach(goOnline)

test("two sales at once both earn by the location's own program, and the read-back waits for that", async () => {
  const { sell, balance, customerId } = await aLoyalShop()
  const [first] = await Promise.all([sell('REZ1'), sell('REZ2')])
  await recordMorePaymentOption({ amount: 700, paymentType: 'Cheque', customerId })
  expect(await getLoyaltyQualificationByPayment(first.id)).toMatchObject({
    qualified: true,
    pointsEarned: 11,
    basePoints: 7,
    bonusPoints: 3.5,
  })
  expect(await balance()).toBe(22)
})

test("a card earns, but not one that a bank's own terminal has taken", async () => {
  const { balance, customerId } = await aLoyalShop()
  await recordMorePaymentOption({ amount: 7000, paymentType: 'NMB', customerId })
  await storeCardPaymentInfo({ amount: 700, reference: 'REZ1', customerId })
  await settleLoyalty()
  expect(await balance()).toBe(11)
})

test('a sale made offline earns once, also when the first booking fails', async () => {
  const { sell, balance, userId } = await aLoyalShop()
  goOffline()
  await sell('REZ1')
  await goOnline()
  await failNext(userId, 'POST', 'rpc/accrue_loyalty_points', 'drop')
  await syncPendingOfflinePayments(userId)
  await settleLoyalty()
  expect(await settleLoyalty()).toEqual([])
  expect(await balance()).toBe(11)
})

test('a sale earns when its customer reaches the backend while the first look at it is under way', async () => {
  const { client, userId, customerId, balance } = await aLoyalShop()
  const { id } = await storeCashPaymentInfo({ amount: 700, reference: 'REZ1' })
  const tellSent = () =>
    processLoyaltyForCompletedPayment(id, {
      user_id: userId,
      customer_id: customerId,
      api_source: 'TERMINAL',
    })
  const realFetch = fetch
  let isLinked = false
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (url, request) => {
    const answer = await realFetch(url, request)
    if (!isLinked && String(url).includes('/payments?select=customer_id')) {
      isLinked = true
      await client.from('payments').update({ customer_id: customerId }).eq('id', id).throwOnError()
      tellSent()
    }
    return answer
  })
  tellSent()
  await settleLoyalty()
  expect(await settleLoyalty()).toEqual([])
  expect(await balance()).toBe(11)
})

test('a read that fails is not told as a sale without a customer', async () => {
  const { sell } = await aLoyalShop()
  const { id } = await sell('REZ1')
  await settleLoyalty()
  goOffline()
  await expect(getLoyaltyQualificationByPayment(id)).rejects.toBeDefined()
})
