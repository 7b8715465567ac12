/*
 * Takes a 30,000 deposit on each of two 50,000 cakes and checks that the rest, paid later,
 * completes the same payment instead of adding another. One order is a ticket before its deposit,
 * the other is paid in part from the cart and sent as a ticket afterwards. Both must outlast a
 * reload two days on, the second also a sign-out. The helpers share nothing but the page, and each
 * relies on the screen that the step before it left open.
 */
import { expect, type Page, test } from '@playwright/test'

import { expectReport } from './day-end'
import { openTab } from './new-business'
import { itemButton, signIn, signOut } from './shop'
import { openStockedShop } from './stocked-shop'
import { expectNoSale, openCart, openTickets, tapButton, tapItem } from './till'

const TWO_DAYS_MS = 2 * 24 * 3_600_000

/**
 * Leaves the success message open, because the way on differs: "Continue" after a deposit, "New
 * Sale" after the last part.
 */
const payPart = async (page: Page) => {
  await tapButton(page, 'Cash')
  await expect(page.getByText('Payment Successful')).toBeVisible()
}

/** From the open payment sheet to the cake's cart or ticket. */
async function takeDeposit(page: Page) {
  await tapButton(page, 'Split amount')
  await page.getByRole('textbox', { name: 'Payment amount' }).fill('30000')
  await tapButton(page, 'Continue')
  await payPart(page)
  await tapButton(page, 'Continue')
  await expect(page.getByText('Final part')).toBeVisible()
  await tapButton(page, 'Close')
}

async function send(page: Page, name: string) {
  await tapButton(page, 'Send')
  await page.getByRole('textbox', { name: 'Ticket name' }).fill(name)
  await tapButton(page, 'Save')
  await expectNoSale(page)
}

async function completeTicket(page: Page, name: string) {
  await openTickets(page)
  await tapButton(page, new RegExp(`^${name}, `))
  await tapButton(page.getByRole('dialog', { name: 'Ticket Details' }), 'Complete Ticket')
}

test('a deposit waits with its order, over nights and sign-outs, and the rest makes one sale of it', async ({
  page,
}) => {
  const cake = { name: 'Cake', price: 50_000, stock: 10 }
  const { owner, read, openRegister } = await openStockedShop(page, [cake], 'Restaurant')
  await openRegister()

  await tapItem(page, 'Cake')
  await openCart(page)
  await send(page, 'Asha')
  await completeTicket(page, 'Asha')
  await takeDeposit(page)
  await openTab(page, 'Checkout')
  // The ticket is still in the cart.
  await openCart(page)
  // Without this the second cake would join Asha's order instead of starting one of its own.
  await tapButton(page, 'Actions')
  await tapButton(page, 'Clear the cart')

  await tapItem(page, 'Cake')
  await openCart(page)
  await tapButton(page, /^Charge /)
  await takeDeposit(page)
  await openCart(page)
  await send(page, 'Neema')

  // Set before the reload, so that the register starts up in the later day.
  await page.clock.install({ time: Date.now() + TWO_DAYS_MS })
  await page.reload()
  await expect(itemButton(page, 'Cake')).toBeVisible()
  await completeTicket(page, 'Asha')
  await expect(page.getByText('Final part')).toBeVisible()
  await payPart(page)
  await tapButton(page, 'New Sale')

  await signOut(page)
  await signIn(page, owner)
  await completeTicket(page, 'Neema')
  await expect(page.getByText('Final part')).toBeVisible()
  await payPart(page)
  await tapButton(page, 'New Sale')

  // Two payments, not four: each holds 30,000 + 20,000 = 50,000, with its parts in either order.
  await expect
    .poll(() => read('payments', 'amount,payment_status,payment_parts(amount)'))
    .toEqual(
      Array(2).fill({
        amount: 50_000,
        payment_status: 'completed',
        payment_parts: expect.arrayContaining([{ amount: 30_000 }, { amount: 20_000 }]),
      }),
    )
  // 2 × 50,000 = 100,000, so the deposits count in full.
  await expectReport(page, ['Sales, 2', 'Net Sales, 100.0K'])
})
