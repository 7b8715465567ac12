import { setUpTicketShop } from '@test/ticket-shop'

import { randomUUID } from 'node:crypto'

import type { User } from '@supabase/supabase-js'

import { until } from '@test/until'
import { storeCashPaymentInfo } from '@/services/domain/payments/record-sale'
import { alertQueue } from '@/services/platform/device/alert-queue'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'

import { followSecondPayments } from './second-payments'

const { shop, openTicket } = setUpTicketShop()
afterAll(() => supabase.removeAllChannels())

test.each([
  { why: 'its name', ticketName: 'Table 4', title: 'Table 4: Paid Twice' },
  { why: 'the code on the board', ticketName: null, title: /^\w{6}: Paid Twice$/ },
])('a ticket that was paid again elsewhere is told of by $why', async ({ ticketName, title }) => {
  alertQueue.setState({ alerts: [] })
  const { id } = await openTicket({ ticketName })
  const paid_by = randomUUID()
  const sale = { amount: 2000, reference: paid_by, clientTxnId: paid_by }
  await storeCashPaymentInfo({ ...sale, isMoneyTaken: true })
  const stop = followSecondPayments(shop.userId)
  await supabase
    .from('saved_orders')
    .update({ status: 'completed', paid_by, paid_again_by: [randomUUID()] })
    .eq('id', id)
    .throwOnError()
  await until(async () => alertQueue.getState().alerts.length > 0)
  expect(alertQueue.getState().alerts[0]?.title).toMatch(title)
  stop()
})

test.each([
  { status: 'completed', what: 'charged' },
  { status: 'voided', what: 'closed' },
])('a deposit waits no longer for a ticket that was $status while the register was off', async (closure) => {
  const { status, what } = closure
  alertQueue.setState({ alerts: [] })
  useAuthStore.getState().setUser({ id: shop.userId } as User)
  const { id } = await openTicket()
  const { startByAmount, commitCurrentPart, hydrateRecovery } = useSplitPaymentStore.getState()
  startByAmount(2000, 500, { cartItems: [{ ticketId: id }] as CartLine[] })
  commitCurrentPart({ paymentType: 'Cash Payment', paymentMethod: 'Cash' })
  await supabase.from('saved_orders').update({ status }).eq('id', id).throwOnError()

  useSplitPaymentStore.setState(useSplitPaymentStore.getInitialState())
  expect(hydrateRecovery(shop.userId, shop.locationId)).toBe(true)
  const stop = followSecondPayments(shop.userId)
  const alert = await until(async () => alertQueue.getState().alerts[0])
  stop()
  expect(alert.message).toMatch(
    new RegExp(`500.00 was taken for "Table 4", which was ${what} meanwhile. Give back`),
  )
  expect(hydrateRecovery(shop.userId, shop.locationId)).toBe(false)
})
