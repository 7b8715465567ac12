/*
 * Plays a cashier who taps faster than the screen settles, once at full speed and once with the
 * processor slowed four times, and checks that the payments match what was tapped. For each
 * customer it measures where the items lie, then taps those places blindly while the list is
 * changed from outside the page. Charging, paying and starting anew are tapped twice each. The
 * expected amount grows along with the taps, so a lost, doubled or misplaced one shows in the
 * final comparison.
 */
import { expect, test, type Locator, type Page } from '@playwright/test'

import { centreOf, type Spot, touch } from './hands'
import { itemButton } from './shop'
import { openStockedShop } from './stocked-shop'
import { scan } from './till'

/** `CUSTOMERS=40 npm run test:e2e -- fast-cashier` is a whole rush hour. */
const CUSTOMERS = Number(process.env.CUSTOMERS ?? 4)

/** Any sum of them tells which they were, up to nine of each. */
const prices: Record<string, number> = { Bread: 1, Coffee: 10, Eggs: 100, Ham: 1000, Soap: 10_000 }
const barcode = '2000000010113'
/**
 * Ham is left out: it has a modifier group, so it takes a second step to add and is tapped
 * separately.
 */
const tapped = ['Bread', 'Coffee', 'Eggs', 'Soap']

/** The same numbers in each run, from 0 to below `limit`. */
function createDice(seed: number) {
  // Each state follows from the last alone, so a failing run can be repeated. With seed 1 the
  // first state is 1,026,504,579, about 0.478 of the modulus, and a limit of 5 gives 2. The
  // products stay far below 2^53, so no digits are lost.
  let state = seed * 1_000_003
  return (limit: number) => {
    state = (state * 48_271) % 2_147_483_647
    return Math.floor((state / 2_147_483_647) * limit)
  }
}

async function openShop(page: Page) {
  // Water is not in the price list and is not tapped. It is there to be renamed, and costs 1.
  const wares = [...Object.keys(prices), 'Water'].map((name) => ({
    name,
    price: prices[name] ?? 1,
    stock: 9999,
    barcode: name === 'Soap' ? barcode : undefined,
  }))
  const { add, read, itemId, location_id, office, openRegister } = await openStockedShop(page, wares)
  const group_id = await add('pos_modifier_groups', { name: 'Slices', location_id })
  await add('pos_modifier_options', { group_id, name: 'Thin', price: 0 })
  await add('pos_item_modifier_groups', { group_id, item_id: itemId('Ham') })
  await openRegister()
  await expect(itemButton(page, 'Soap')).toBeVisible()

  /** The first of the list becomes the last, or the last the first. */
  async function rename(name: string) {
    await office.from('pos_items').update({ name }).eq('id', itemId('Water')).throwOnError()
  }
  async function offer(name: string) {
    const item_id = await add('pos_items', { name, price: 1, location_id })
    await add('pos_variations', { item_id, price: 1, location_id, is_default: true })
  }
  return { read, rename, offer }
}

for (const slowdown of [1, 4])
  test(`every tap of a fast cashier is in its sale, on a device that is ${slowdown} times slower`, async ({
    page,
  }) => {
    test.setTimeout(600_000 + CUSTOMERS * 60_000)
    const { read, rename, offer } = await openShop(page)
    const device = await page.context().newCDPSession(page)
    await device.send('Emulation.setCPUThrottlingRate', { rate: slowdown })

    const roll = createDice(slowdown)
    // From 120 to 250 ms, as the dice give 0 to 130.
    const hurry = () => 120 + roll(131)
    const button = (name: string | RegExp) => page.getByRole('button', { name, exact: true })
    /** As soon as it can be hit. */
    const find = async (target: Locator): Promise<Spot> => {
      await target.click({ trial: true })
      return centreOf(target)
    }
    /** Two taps where one is meant, the second as soon as something else is there. */
    async function doubleTap(target: Locator, next: Locator) {
      // The place is measured once, before the first tap. The second tap lands there even though
      // the button may be gone, and must not set off anything on the screen that replaced it.
      const spot = await find(target)
      await touch(page, spot, hurry())
      await next.click({ trial: true })
      await touch(page, spot, 150)
    }

    const sales: { amount: number; payment_method: string }[] = []
    let moved = 'Water'
    for (let customer = 0; customer < CUSTOMERS; customer++) {
      // The last customer's rename has to arrive before the places are measured, or they would be
      // out of date from the start.
      await itemButton(page, moved).waitFor()
      const places = new Map<string, Spot>()
      for (const name of [...tapped, 'Ham']) places.set(name, await find(itemButton(page, name)))

      let amount = 0
      // Three to seven taps, so the steps after the first and second happen for each customer.
      // With the scan that makes at most eight Soaps, which keeps the sum readable: 31,011 is
      // three Soaps, a Ham, a Coffee and a Bread.
      const count = 3 + roll(5)
      for (let tap = 0; tap < count; tap++) {
        const name = tapped[roll(tapped.length)]!
        const pause = hurry()
        // By heart, whatever the screen is doing.
        await Promise.all([touch(page, places.get(name)!, pause), page.waitForTimeout(pause)])
        amount += prices[name]!
        if (tap === 0) {
          // "Apples" sorts before Bread and "Water" after Soap, so each rename would shift the
          // whole list under the finger. The sum is right only if the items keep their places
          // meanwhile.
          moved = moved === 'Apples' ? 'Water' : 'Apples'
          await Promise.all([rename(moved), offer(`Yam ${customer}`)])
        }
        if (tap === 1) {
          await scan(page, barcode)
          amount += prices.Soap!
        }
      }
      if (customer % 2 === 0) {
        await touch(page, places.get('Ham')!, hurry())
        await doubleTap(button(/^Add( TZS|$)/), itemButton(page, 'Eggs'))
        amount += prices.Ham!
      }
      const sum = `TZS ${amount.toLocaleString('en')}\\.00$`
      const charge = button(new RegExp(`^Charge ${sum}`))
      // On a narrow screen the cart has to be opened before its charge button can be reached.
      if (page.viewportSize()!.width < 600)
        await touch(page, await find(button(new RegExp(`items • ${sum}`))), hurry())
      await doubleTap(charge, button('Cash'))
      await doubleTap(button('Cash'), button('New Sale'))
      // A second tap that reached the items would put one in the next customer's cart and spoil
      // that sum.
      await doubleTap(button('New Sale'), itemButton(page, 'Eggs'))
      sales.push({ amount, payment_method: 'cash' })
    }
    // The whole list is compared in order, so a sale too many fails as well as a missing one.
    await expect.poll(() => read('payments', 'amount,payment_method')).toEqual(sales)
  })
