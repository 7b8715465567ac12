/*
 * Walks through the app's routes in one page, first as the owner and then as a cashier, and checks
 * what each shows. The demo shop supplies records for the addresses, startWork signs in and fills
 * the cart, and the walker opens a route, inspects it and returns to the sale screen. The walker
 * has to come before startWork, because its script must be in the page when the bundle loads. Most
 * checks are soft, so one bad route does not end the walk.
 */
import { expect, type Page } from '@playwright/test'
import type { SupabaseClient } from '@supabase/supabase-js'

import { type RoutePath, ROUTES } from '../src/constants/routes'
import { addressesWith } from '../test/route-addresses'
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

/** All but two, which need a payment that is under way. */
const BY_ADDRESS = (Object.keys(ROUTES) as RoutePath[]).filter(
  (route) => route !== PROVIDERS && route !== SUCCESS,
)

/**
 * Holds values of the ROUTES table, not routes. With null in the list, a route that has no value
 * there is expected to open for the cashier as well.
 */
const CASHIER_MAY_READ = [null, 'pos', 'inventory', 'customers']

/** The address of each route, with a record of the demo shop where it needs one. */
async function readAddresses(office: SupabaseClient) {
  // Limit keeps several matches from failing the query, while single makes it throw when there is
  // no match. A renamed demo record therefore stops the test here and not later at a half-built
  // address.
  const idOf = async (table: string, match: object): Promise<string> =>
    (await office.from(table).select('id').match(match).limit(1).single().throwOnError()).data.id
  const itemId = await idOf('pos_items', { name: 'Cola' })
  const categoryName = 'Soft drinks'
  const memberId = await idOf('team_members', { preferred_name: 'Neema' })
  return addressesWith({
    itemId,
    variationId: await idOf('pos_variations', { item_id: itemId, name: 'Can' }),
    categoryName,
    categoryId: await idOf('pos_categories', { name: categoryName }),
    newParentId: await idOf('pos_categories', { name: 'Snacks' }),
    discountId: await idOf('pos_discounts', { name: 'Lunch offer' }),
    customerId: await idOf('customers', { first_name: 'Emmanuel' }),
    memberId,
    // A cashier is shown her own sales only.
    paymentId: await idOf('payments', { team_member_id: memberId }),
  })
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
  // Groups in brackets are not part of the address: '/(auth)/(tabs)/reports/(modals)/time-picker'
  // becomes '/reports/time-picker', and '/(auth)/(tabs)' becomes empty, hence the '/'. Both search
  // routes come out as '/search', so only the sign tells them apart.
  const path = route.replace(/\/\([^)]+\)/g, '') || '/'
  await expect.soft(page, route).toHaveURL(({ pathname }) => pathname === path)
  await expect.soft(sign, route).toBeVisible()
  // Comes after the sign, since a count of zero would also pass on a page that has drawn nothing
  // yet.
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

  // The two routes left out of the loop are reached by paying for the cart that startWork filled.
  // This has to come last, as the payment uses that cart up.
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
    // A refused route must come to rest without errors too. The prefix marks the failure as the
    // cashier's and gives her pictures names of their own, so they do not replace the owner's.
    await walker.expectSound(`cashier ${route}`)
    await walker.backToSale(route)
  }
})
