import { setUpTicketShop } from '@test/ticket-shop'

import { randomUUID } from 'node:crypto'

import { until } from '@test/until'
import { storeCashPaymentInfo } from '@/services/domain/payments/record-sale'
import { alertQueue } from '@/services/platform/device/alert-queue'
import { supabase } from '@/services/platform/supabase'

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
