/*
 * Runs two pages as two tablets of one shop and checks when the terrace asks for a PIN. Members
 * clock in and out at the bar while Ada works on the terrace, and the test watches both the pad
 * and the open rows of `clock_sessions`.
 */
import { expect, type Page, test } from '@playwright/test'

import { enterPin } from './new-business'
import { openShop, signIn } from './shop'
import { tapButton, tapItem } from './till'

const pad = (page: Page) => page.getByRole('dialog', { name: 'Log in' })

/** Clocks out whoever works at the register, and another member in. */
async function takeOver(page: Page, pin: string) {
  await tapButton(page, 'Clock Out')
  await enterPin(page, pin)
}

test('three waiters share two tablets: the PIN pad comes up only for who has left', async ({
  page: terrace,
  browser,
}) => {
  await terrace.goto('/')
  const cashiers = { Ada: '1111', Ben: '2222', Cleo: '3333' }
  const shop = await openShop(terrace, 'Harbour Grill', { items: { Chai: 1500 }, cashiers })
  // A page made by the browser has a context of its own, so the tablets share no storage.
  const bar = await browser.newPage({ viewport: terrace.viewportSize(), serviceWorkers: 'block' })
  await bar.goto('/')
  await signIn(terrace, shop)
  await signIn(bar, shop)
  await enterPin(terrace, cashiers.Ada)
  await enterPin(bar, cashiers.Ben)

  await takeOver(bar, cashiers.Ada)
  await tapItem(terrace, 'Chai')
  await takeOver(bar, cashiers.Cleo)
  // `!inner` lets the name filter drop whole sessions. The result has one `seen_at` per open
  // session, and is empty once the member is out.
  const listOpen = async (name: string) => {
    const { data } = await shop.office
      .from('clock_sessions')
      .select('seen_at, team_members!inner(preferred_name)')
      .match({ is_active: true, 'team_members.preferred_name': name })
      .throwOnError()
    return data.map(({ seen_at }) => seen_at)
  }
  // The terrace, where Ada still works, has heard that she was clocked out at the bar, and has clocked her in again.
  await expect.poll(() => listOpen('Ada')).toEqual([[expect.any(String)]])
  await tapItem(terrace, 'Chai')
  await expect(pad(terrace)).toHaveCount(0)

  await takeOver(bar, cashiers.Ada)
  // Unlike in the first round, Ada taps nothing on the terrace between clocking in and out at the
  // bar.
  await tapButton(bar, 'Clock Out')
  await expect(pad(terrace)).toBeVisible()
  await expect.poll(() => listOpen('Ada')).toEqual([])
  await enterPin(terrace, cashiers.Ben)
  await tapItem(terrace, 'Chai')
})
