import { expect, type Page } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'

import { type RoutePath, ROUTES } from '../src/constants/routes'
import { DEMO_CASHIER_PIN, DEMO_OWNER, test } from './demo-shop'
import { enterPin } from './new-business'
import { findSign } from './route-signs'
import { createWalker } from './route-walker'
import { OWNER_PIN, signIn } from './shop'
import { tapButton, tapItem } from './till'

test.use({
  // The scanner would wait for an answer to the browser's question.
  permissions: ['camera'],
  // Too long a road to record: each failure names its route.
  trace: 'off',
})

const PROVIDERS = '/(auth)/(modals)/payment-provider-selection'
const SUCCESS = '/(auth)/(modals)/payment-success'

/** The other two need a payment that is under way. */
const BY_ADDRESS = (Object.keys(ROUTES) as RoutePath[]).filter(
  (route) => route !== PROVIDERS && route !== SUCCESS,
)

const CASHIER_MAY_READ = [null, 'pos', 'inventory', 'customers']

/** The address of each route, with a record of the demo shop where it needs one. */
async function readAddresses(office: SupabaseClient) {
  const idOf = async (table: string, match: object): Promise<string> =>
    (await office.from(table).select('id').match(match).limit(1).single().throwOnError()).data.id
  const itemId = await idOf('pos_items', { name: 'Cola' })
  const variation = { itemId, variationId: await idOf('pos_variations', { item_id: itemId, name: 'Can' }) }
  const categoryName = 'Soft drinks'
  const category = { categoryId: await idOf('pos_categories', { name: categoryName }), categoryName }
  const newParentId = await idOf('pos_categories', { name: 'Snacks' })
  const memberId = await idOf('team_members', { preferred_name: 'Neema' })
  // A cashier is shown her own sales only.
  const paymentId = await idOf('payments', { team_member_id: memberId })
  const params: Partial<Record<RoutePath, Record<string, string>>> = {
    '/(auth)/(modals)/loyalty-qualification': { paymentId, amount: '8000' },
    '/(auth)/(screens)/transaction-detail': { transactionId: paymentId },
    '/(auth)/item-discount-edit': { discountId: await idOf('pos_discounts', { name: 'Lunch offer' }) },
    '/(auth)/(modals)/edit-item': { itemId },
    '/(auth)/(modals)/add-variation': { itemId },
    '/(auth)/(modals)/edit-variation': variation,
    '/(auth)/(modals)/adjust-stock': variation,
    '/(auth)/(modals)/edit-stock': variation,
    '/(auth)/(modals)/manage-stock': variation,
    '/(auth)/(modals)/category-details': category,
    '/(auth)/(modals)/edit-category': category,
    '/(auth)/(modals)/assign-items': category,
    '/(auth)/(modals)/move-category-confirmation': { ...category, newParentId, newParentName: 'Snacks' },
    '/(auth)/(modals)/customer-details': { customerId: await idOf('customers', { first_name: 'Emmanuel' }) },
    '/(auth)/(screens)/team-member-edit': { memberId },
  }
  return (route: RoutePath) => (params[route] ? `${route}?${new URLSearchParams(params[route])}` : route)
}

/** Ends with something in the cart, for the payment screens. */
async function startWork(page: Page, pin: string) {
  await signIn(page, DEMO_OWNER)
  await enterPin(page, pin)
  await page.getByRole('textbox', { name: 'Search items' }).fill('Pilau')
  await tapItem(page, "Pilau ya ng'ombe")
  await expect(page.getByRole('button', { name: /^Charge |^1 item • / })).toBeVisible()
  await page.getByRole('textbox', { name: 'Search items' }).clear()
}

const refusal = (page: Page) => page.getByRole('button', { name: 'Return to POS' })

async function expectOpened(page: Page, route: RoutePath) {
  const sign = findSign(page, route)
  const path = route.replace(/\/\([^)]+\)/g, '') || '/'
  await expect.soft(page, route).toHaveURL(({ pathname }) => pathname === path)
  await expect.soft(sign, route).toBeVisible()
  await expect.soft(refusal(page), route).toHaveCount(0)
}

test('every route opens for the owner', async ({ page, openDemoShop }) => {
  const walker = await createWalker(page)
  const addressOf = await readAddresses(await openDemoShop())
  await startWork(page, OWNER_PIN)
  const inspect = async (route: RoutePath) => {
    await expectOpened(page, route)
    await walker.expectSound(route)
  }

  for (const route of BY_ADDRESS) {
    await walker.open(addressOf(route))
    await inspect(route)
    await walker.backToSale(route)
  }

  await walker.open('/(auth)/(modals)/more-payment-methods')
  await tapButton(page, 'Lipa Namba / Till Number')
  await inspect(PROVIDERS)
  await tapButton(page, /^Voda Lipa/)
  await tapButton(page, 'Record Payment')
  await inspect(SUCCESS)
})

test('a cashier is refused where the table says so, and nowhere else', async ({ page, openDemoShop }) => {
  const walker = await createWalker(page)
  const addressOf = await readAddresses(await openDemoShop())
  await startWork(page, DEMO_CASHIER_PIN)

  for (const route of BY_ADDRESS) {
    await walker.open(addressOf(route))
    if (CASHIER_MAY_READ.includes(ROUTES[route])) await expectOpened(page, route)
    else await expect.soft(refusal(page), route).toBeVisible()
    await walker.expectSound(`cashier ${route}`)
    await walker.backToSale(route)
  }
})
