import { readBackendTicket, setUpTicketShop } from '@test/ticket-shop'

import { randomUUID } from 'node:crypto'

import { assignPrinter } from '@test/assign-printer'
import { operator } from '@test/backend'
import { anItem, aVariation } from '@test/catalog'
import { startPrinter, type TestPrinter } from '@test/printer'
import { type Snippe, startSnippe } from '@test/snippe-gateway'
import { until } from '@test/until'

import { saleIdOf } from '@/services/domain/cart/cart-line'
import { createCart } from '@/services/domain/cart/cart-store'
import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import { taxRulesOf } from '@/services/domain/cart/cart-totals'
import { KitchenAutoPrinter } from '@/services/domain/printing/kitchen-auto-printer'
import { isSuccessfulPayment } from '@/services/domain/reports/values'
import { ticketSyncService } from '@/services/sync/ticket-sync-service'
import { isSyncRunNeeded } from '@/services/sync/waiting-work'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { appEvents } from '@/services/platform/events'
import { clearUserScopedKeys, kvStorage } from '@/services/platform/kv-storage'
import { supabase } from '@/services/platform/supabase'
import { useAppStore } from '@/store/useAppStore'
import { useAuthStore } from '@/store/useAuthStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { BusinessProfile } from '@/types/profile'
import type { CartLine } from '@/types/cart'
import type { ClockSession, TeamMember } from '@/types/team'

import { saveAsTicket, type TicketRequest, updateTicket } from '../../cart-tickets'
import type { PaymentSuccessParams } from '../payment-success-params'
import { printKitchenTicket } from '../print-sale'
import { createRecording } from '../recording'
import { findHandOver, saveHandOver } from '../stored-hand-over'
import { checkPhoneRequests } from './follow-requests'
import type { WaitingSheet } from './paid-request'
import { askWhoseGoods } from './sale-id'
import { payBySnippePhone } from './snippe-phone'
import * as storedRequests from './stored-requests'
import {
  forgetPhoneRequest,
  listPhoneRequests,
  type PhoneSale,
  savePhoneRequest,
  updatePhoneRequest,
} from './stored-requests'

const { shop, openTicket, addMember } = setUpTicketShop()
const split = useSplitPaymentStore.getState()
const [alert, handOver] = [jest.fn(), jest.fn()]
let till: { cart: ReturnType<typeof createCart>; alert: typeof alert }
let gateway: Snippe
let isShown: boolean

const lines = () => till.cart.getState().items
function ringUp() {
  const { item, variation } = shop.soda
  const variations = [aVariation({ ...variation, track_stock: false })]
  till.cart.getState().addItem(anItem({ id: item.id, variations }), null, 2)
}

beforeEach(async () => {
  jest.spyOn(console, 'log').mockImplementation()
  jest.clearAllMocks()
  usePosRuntimePolicyStore.setState(({ decision }) => ({
    decision: { ...decision, mode: 'online-verified' },
    terminalLocked: false,
  }))
  gateway = await startSnippe()
  await operator()
    .from('payment_provider_settings')
    .upsert(
      { ...gateway.settings, user_id: shop.userId },
      { onConflict: 'user_id,country_code,context,provider' },
    )
    .throwOnError()
  till = { cart: createCart(), alert }
  isShown = true
  ringUp()
})
afterEach(async () => {
  split.reset()
  listPhoneRequests().forEach(forgetPhoneRequest)
  await safeExecuteQuery('DELETE FROM payments')
  await gateway.close()
})

/** "Record Payment". `meanwhile` is what happens in each pause between two questions to the gateway. */
function press(
  meanwhile: () => unknown = () => undefined,
  over: Partial<PhoneSale> = {},
  asking: Partial<WaitingSheet> = {},
) {
  const sale = { amount: 2000, cartItems: lines(), paymentType: 'M-Pesa', paymentMethod: 'M-Pesa' }
  const sheet = { isShown: () => isShown, handOver, ...asking }
  const wait = async () => void (await meanwhile())
  return payBySnippePhone({ ...sale, customerName: '', phone: '255712345678', ...over }, till, sheet, wait)
}
const pay = () => gateway.end('completed')

/** The line fails while the sheet waits, and the request stays open. */
async function pressAndLoseTouch(over?: Partial<PhoneSale>) {
  await expect(press(() => gateway.answerWith(() => 'drop'), over)).rejects.toThrow()
  gateway.answerWith(gateway.answer)
}

async function throughSuccessScreen(params: PaymentSuccessParams) {
  const stored = findHandOver(saveHandOver({ cartItems: JSON.stringify(lines()), ...params }))!
  const { show, progress, handedOver } = createRecording(stored, {
    ...till,
    router: { dismissTo: jest.fn() },
  })
  show()
  await until(async () => progress.getState().step !== 'recording')
  return { handedOver, progress }
}
const payCash = (pending = '1') =>
  throughSuccessScreen({ amount: '2000', paymentType: 'Cash Payment', paymentMethod: 'Cash', pending })

async function readPayments() {
  const sales = supabase.from('payments').select('*, payment_items(quantity), payment_parts(*)')
  return (await sales.eq('location_id', shop.locationId).throwOnError()).data
}
const readSales = async () => (await readPayments()).filter(isSuccessfulPayment)
const readUncounted = () =>
  until(async () => (await readPayments()).find((payment) => !isSuccessfulPayment(payment)))
const expectOneSale = async (sale: object = {}) =>
  expect(await until(async () => (await readSales()).length > 0 && readSales())).toMatchObject([
    { amount: 2000, payment_items: [{ quantity: 2 }], ...sale },
  ])
/** The titles of the alerts, without the sale that they begin with. */
const told = () => alert.mock.calls.map(([title]) => title.replace(/^.*: /, ''))

test('paid: one sale with the note, which a terminal locked meanwhile does not refuse', async () => {
  const lockAndPay = () => [usePosRuntimePolicyStore.setState({ terminalLocked: true }), pay()]
  await press(lockAndPay, { note: 'Table 4' })
  const { reference, key, body } = gateway.asked[0]!
  expect(key).toMatch(/^pos-mm-\d{13}-\d{1,4}$/)
  expect(body).toMatchObject({ customer: { firstname: 'Customer', lastname: 'Name' } })
  await expectOneSale({ api_source: 'OTHER', response_desc: `Snippe mobile payment ${reference} - Table 4` })
  expect(handOver).toHaveBeenCalledTimes(1)
  expect(handOver.mock.calls[0][1]).not.toHaveProperty('pending')
  expect(listPhoneRequests()).toEqual([])

  expect(lines()).toEqual([])

  await expect(press()).rejects.toThrow()
  expect(gateway.asked).toHaveLength(1)
})

test.each(['failed', 'expired', 'cancelled', 'voided', 'reversed'])(
  '%s: no sale, and the next press asks the phone anew',
  async (status) => {
    await expect(press(() => gateway.end(status))).rejects.toThrow(`Mobile money payment ${status}.`)
    expect(await readSales()).toEqual([])
    await press(pay)
    expect(gateway.asked).toHaveLength(2)
  },
)

test('no phone is asked when a full disk cannot store the request', async () => {
  jest.spyOn(kvStorage, 'setJSON').mockReturnValueOnce(false)
  await expect(press()).rejects.toThrow('The storage of this device is full')
  expect([gateway.asked, listPhoneRequests()]).toEqual([[], []])
})

test('timed out and then paid: the next press records, and asks no phone', async () => {
  const pauses = jest.fn()
  await expect(press(pauses)).rejects.toThrow('Timed out waiting for mobile money confirmation.')
  expect(pauses).toHaveBeenCalledTimes(36)
  pay()
  await press()
  await checkPhoneRequests(till)
  expect(gateway.asked).toHaveLength(1)
  expect(handOver).toHaveBeenCalledTimes(1)
  await expectOneSale()
})

test('unreachable: no phone is asked while the last request is unclear, or may still be answered', async () => {
  await pressAndLoseTouch()
  gateway.answerWith((request) => (request.method === 'GET' ? { status: 503 } : gateway.answer(request)))
  await expect(press()).rejects.toThrow(/503/)
  gateway.answerWith(gateway.answer)
  await press(pay)
  expect(gateway.asked).toHaveLength(1)
  await expectOneSale()
})

test('a request whose answer was lost is sent again under the same key, a refused one is not', async () => {
  gateway.answerWith(() => ({ status: 400, body: { message: 'No such wallet' } }))
  await expect(press()).rejects.toThrow(/No such wallet/)
  expect(listPhoneRequests()).toEqual([])
  gateway.answerWith((request) => gateway.answer(request) && 'drop')
  await expect(press()).rejects.toThrow()
  pay()
  gateway.answerWith(gateway.answer)
  await press()
  expect(gateway.asked).toHaveLength(1)
  await expectOneSale()
})

test.each([[500, 500, 500], [520], [500, 409], [409, 409, 409]])(
  'a request that arrived in spite of %s is found',
  async (...statuses) => {
    const left = [...statuses]
    gateway.answerWith((request) => {
      gateway.answer(request)
      return { status: left.shift() ?? 500 }
    })
    await expect(press()).rejects.toThrow()
    gateway.answerWith(gateway.answer)
    pay()
    await checkPhoneRequests(till)
    expect(gateway.asked).toHaveLength(1)
    await expectOneSale()
  },
)

test('a gateway that is still working on a request when it is sent again leaves it open', async () => {
  gateway.answerWith((request) => (gateway.answer(request), 'drop'))
  await expect(press()).rejects.toThrow()
  gateway.answerWith(() => ({ status: 409 }))
  await checkPhoneRequests(till)
  gateway.answerWith(gateway.answer)
  pay()
  await checkPhoneRequests(till)
  await expectOneSale()
})

test('a "failed" that turns into "completed" later is a sale', async () => {
  await expect(press(() => gateway.end('failed'))).rejects.toThrow()
  await checkPhoneRequests(till)
  expect(told()).toEqual([])
  pay()
  await checkPhoneRequests(till)
  await expectOneSale()
  expect(lines()).toEqual([])
})

test('what is being processed for a day is left to a person', async () => {
  await pressAndLoseTouch()
  gateway.end('processing')
  updatePhoneRequest(listPhoneRequests()[0]!, { sentAt: Date.now() - 25 * 60 * 60_000 })
  await checkPhoneRequests(till)
  expect(await readUncounted()).toMatchObject({ payment_status: 'Unconfirmed', amount: 2000 })
  expect(listPhoneRequests()).toEqual([])
})

test('a phone that shows nothing is asked again when the cashier wants that, and one of both pays', async () => {
  await pressAndLoseTouch()
  const askedAt = listPhoneRequests()[0]!.sentAt
  const showAskedAt = jest.fn()
  await press(() => gateway.answerWith(() => 'drop'), {}, { showAskedAt }).catch(() => undefined)
  expect([gateway.asked.length, showAskedAt.mock.calls]).toEqual([1, [[askedAt]]])
  gateway.answerWith(gateway.answer)
  await press(pay, {}, { asksAgain: true })
  expect(gateway.asked).toHaveLength(2)
  await expectOneSale()
})

test('a request that the gateway cannot find does not stand in the way of another number', async () => {
  await pressAndLoseTouch()
  gateway.answerWith((request) =>
    request.path.endsWith(gateway.asked[0]!.reference) ? { status: 404 } : gateway.answer(request),
  )
  await press(pay, { phone: '255754000111' })
  expect(gateway.asked).toHaveLength(2)
  await expectOneSale()
})

describe('a request without an answer, and no further press', () => {
  async function pressUnanswered({ arrives }: { arrives: boolean }) {
    gateway.answerWith((request) => (arrives ? gateway.answer(request) && 'drop' : 'drop'))
    await expect(press()).rejects.toThrow()
    gateway.answerWith(gateway.answer)
  }
  const letTimePass = () => updatePhoneRequest(listPhoneRequests()[0]!, { sentAt: Date.now() - 200_000 })

  test('is found after a restart and a busy gateway, and recorded', async () => {
    await pressUnanswered({ arrives: true })
    till = { cart: createCart(), alert }
    pay()
    gateway.answerWith(() => ({ status: 503 }))
    await checkPhoneRequests(till)
    gateway.answerWith(gateway.answer)
    await checkPhoneRequests(till)
    expect(gateway.asked).toHaveLength(1)
    await expectOneSale()
  })

  test.each([
    { why: 'has paid in cash', meanwhile: () => payCash(), says: [] },
    { why: 'is long gone', meanwhile: letTimePass, says: ['Payment Not Completed'] },
  ])('does not ask a customer who $why, and leaves a record', async ({ meanwhile, says }) => {
    await pressUnanswered({ arrives: false })
    await meanwhile()
    await checkPhoneRequests(till)
    letTimePass()
    await checkPhoneRequests(till)
    expect(gateway.asked).toEqual([])
    expect(told()).toEqual(says)
    expect(await readUncounted()).toMatchObject({ payment_status: 'Unconfirmed', amount: 2000 })
  })

  test('is not repeated to a number that was corrected', async () => {
    await pressUnanswered({ arrives: false })
    await pressAndLoseTouch({ phone: '255754000111' })
    await checkPhoneRequests(till)
    expect(gateway.asked).toMatchObject([{ body: { phone_number: '255754000111' } }])
  })
})

test('paid but not recorded: the next press records, and asks no phone', async () => {
  await safeExecuteQuery(
    "CREATE TRIGGER disk_full BEFORE INSERT ON payments BEGIN SELECT RAISE(FAIL, 'full'); END",
  )
  await expect(press(pay)).rejects.toThrow()
  await safeExecuteQuery('DROP TRIGGER disk_full')
  await press()
  expect(gateway.asked).toHaveLength(1)
  await expectOneSale()
})

test.each([
  { why: 'by itself', goOn: () => checkPhoneRequests(till), says: ['Payment Successful'] },
  { why: 'when it is rung up again', goOn: () => (ringUp(), press()), says: [] },
])('after a restart and a sign-out, a paid request is recorded $why', async ({ goOn, says }) => {
  await pressAndLoseTouch()
  till = { cart: createCart(), alert }
  clearUserScopedKeys()
  pay()
  await goOn()
  await checkPhoneRequests(till)
  expect(gateway.asked).toHaveLength(1)
  expect(told()).toEqual(says)
  await expectOneSale()
})

test('paid late, it empties its own cart, also when the taxes were loaded meanwhile', async () => {
  await pressAndLoseTouch()
  till.cart.getState().setTaxRules(taxRulesOf([], []))
  pay()
  await checkPhoneRequests(till)
  expect(lines()).toEqual([])
})

test('paid late, it leaves the discount that was given on what was added since', async () => {
  await pressAndLoseTouch()
  ringUp()
  till.cart.getState().applyDiscount(500)
  pay()
  await checkPhoneRequests(till)
  expect(till.cart.getState()).toMatchObject({ items: [{ quantity: 2 }], discountAmount: 500 })
})

test.each([
  {
    where: 'has left the cart for the next customer',
    leave: () => till.cart.getState().clearCart(),
    says: 1,
  },
  { where: 'is still in the cart', leave: () => undefined, says: 0 },
  { where: 'has been paid in cash', leave: () => payCash(), says: 0 },
])('refused late, a sale that $where is told of $says times', async ({ leave, says }) => {
  await pressAndLoseTouch()
  await leave()
  gateway.end('failed')
  await checkPhoneRequests(till)
  await checkPhoneRequests(till)
  expect(told()).toEqual(Array(says).fill('Payment Not Completed'))
})

test('the next customer with the same goods is asked on their own phone', async () => {
  await pressAndLoseTouch()
  pay()
  till.cart.getState().clearCart()
  ringUp()
  await press(pay, { phone: '255754000111' })
  ringUp()
  await checkPhoneRequests(till)
  await until(async () => (await readSales()).length === 2)
  expect(lines()).toHaveLength(1)
})

test.each([
  { what: 'the line fails', fail: () => gateway.answerWith(() => 'drop') },
  { what: 'the customer takes long', fail: () => undefined },
])('the sheet closed, $what: no error troubles the next sale, and the phone still pays', async ({ fail }) => {
  await press(() => {
    isShown = false
    fail()
  })
  gateway.answerWith(gateway.answer)
  pay()
  await checkPhoneRequests(till)
  await expectOneSale()
  expect(told()).toEqual(['Payment Successful'])
})

test("the sheet closed: it completes its own ticket, says so and leaves the next customer's cart", async () => {
  const [own, next] = [await openTicket(), await openTicket()]
  const sodas: CartLine[] = lines()
  const hold = (id: string) => till.cart.getState().prepareTicketForPayment({ id, items: sodas })
  await hold(own.id)
  await press(async () => {
    isShown = false
    await hold(next.id)
    pay()
  })
  await expectOneSale()
  await ticketSyncService.syncPendingTickets()
  await until(async () => (await readBackendTicket(own.id)).status === 'completed')
  expect(await readBackendTicket(next.id)).toMatchObject({ status: 'active' })
  expect(till.cart.getState()).toMatchObject({ currentTicketId: next.id, total: 2000 })
  expect(handOver).not.toHaveBeenCalled()
  expect(told()).toEqual(['Payment Successful'])
})

test.each([{ isOpen: true }, { isOpen: false }])(
  'a ticket that another register has charged meanwhile is not called paid: $isOpen',
  async ({ isOpen }) => {
    const own = await openTicket()
    await till.cart.getState().prepareTicketForPayment({ id: own.id, items: lines() })
    await press(async () => {
      isShown = isOpen
      await supabase
        .from('saved_orders')
        .update({ status: 'completed', paid_by: randomUUID() })
        .eq('id', own.id)
        .throwOnError()
      pay()
    })
    await ticketSyncService.syncPendingTickets()
    expect(await readUncounted()).toMatchObject({ amount: 2000, payment_status: 'Paid Twice' })
    expect(handOver).not.toHaveBeenCalled()
    expect(told()).toEqual([])
    expect(lines()).toEqual([])
  },
)

describe('a sale that is saved as a ticket while its customer is asked', () => {
  const request = { name: 'Mama Rehema' }
  const recall = async (id: string) => expect(await till.cart.getState().recallOrder(id)).toBe(true)
  const openTickets = async () => {
    // A run that is under way may have begun before the last change.
    await until(async () => {
      await ticketSyncService.syncPendingTickets()
      return !(await isSyncRunNeeded())
    })
    const tickets = supabase.from('saved_orders').select('*, items:saved_order_items(quantity)')
    return (await tickets.match({ location_id: shop.locationId, status: 'active' }).throwOnError()).data
  }
  beforeEach(async () => useAuthStore.getState().setUser((await supabase.auth.getUser()).data.user))
  async function payLate() {
    pay()
    await checkPhoneRequests(till)
    expect(told()).toEqual(['Payment Successful'])
  }

  test('closes the ticket when it is paid, also while the ticket is still being stored', async () => {
    await pressAndLoseTouch()
    await saveAsTicket(till.cart, request)
    await payLate()
    await expectOneSale()
    expect(await openTickets()).toEqual([])

    ringUp()
    await pressAndLoseTouch()
    alert.mockClear()
    await Promise.all([saveAsTicket(till.cart, request), payLate()])
    expect(await openTickets()).toEqual([])
  })

  test.each([
    { why: 'got no answer', isSaved: true, answer: () => Promise.reject(new TypeError('Failed to fetch')) },
    {
      why: 'was refused',
      isSaved: false,
      answer: async () => Response.json({ code: 'P0001', message: 'No' }, { status: 400 }),
    },
  ])(
    'leaves neither a ticket nor a cart to charge when it is paid after a save that $why',
    async ({ isSaved, answer }) => {
      await pressAndLoseTouch()
      const send = globalThis.fetch
      const line = jest.spyOn(globalThis, 'fetch').mockImplementation(async (...request) => {
        if (!String(request[0]).includes('save_ticket_with_items')) return send(...request)
        return answer()
      })
      expect((await saveAsTicket(till.cart, request)) !== null).toBe(isSaved)
      line.mockRestore()
      await payLate()
      expect(lines()).toEqual([])
      expect(await openTickets()).toEqual([])
      await expectOneSale()
    },
  )

  test('leaves on the ticket what was added after the request: that is still to be paid', async () => {
    await pressAndLoseTouch()
    ringUp()
    await saveAsTicket(till.cart, request)
    await payLate()
    expect(await openTickets()).toMatchObject([{ total_amount: 2000, items: [{ quantity: 2 }] }])
  })

  test('is not charged again when it is a round that the phone pays together with its ticket', async () => {
    await saveAsTicket(till.cart, request)
    await recall((await openTickets())[0]!.id)
    ringUp()
    await pressAndLoseTouch({ amount: 4000 })
    await updateTicket(till.cart, request)
    await payLate()
    expect(await openTickets()).toEqual([])
  })

  test('leaves nothing to charge in the cart when its ticket was recalled before the phone paid', async () => {
    await saveAsTicket(till.cart, request)
    const { id } = (await openTickets())[0]!
    await recall(id)
    await pressAndLoseTouch()
    await recall(id)
    await payLate()
    expect(lines()).toEqual([])
  })
})

test.each([
  { why: 'in cash', payOtherwise: () => payCash() },
  {
    why: 'by a second request',
    payOtherwise() {
      updatePhoneRequest(listPhoneRequests()[0]!, { sentAt: Date.now() - 200_000 })
      return press(pay)
    },
  },
])(
  'a sale paid $why is not counted again when its first request is paid after all',
  async ({ payOtherwise }) => {
    await pressAndLoseTouch()
    await payOtherwise()
    gateway.asked[0]!.status = 'completed'
    await checkPhoneRequests(till)
    expect(told()).toEqual(['Paid Twice'])
    expect(await readUncounted()).toMatchObject({
      payment_status: 'Paid Twice',
      amount: 2000,
      mobile_no: '255712345678',
      payment_items: [],
      reference: gateway.asked[0]!.reference,
    })
    await expectOneSale()
  },
)

const expectOnePaidTwice = async () => {
  expect(await readUncounted()).toMatchObject({
    payment_status: 'Paid Twice',
    amount: 2000,
    payment_items: [],
  })
  await expectOneSale()
}

test('paid in the moment in which cash is taken, one of the two is the sale', async () => {
  await pressAndLoseTouch()
  pay()
  await Promise.all([payCash(), checkPhoneRequests(till)])
  await expectOnePaidTwice()
  expect(lines()).toEqual([])
})

describe('after a restart in which the cart was lost', () => {
  beforeEach(async () => {
    await pressAndLoseTouch()
    updatePhoneRequest(listPhoneRequests()[0]!, { run: 'earlier' })
    till = { cart: createCart(), alert }
    ringUp()
  })

  /** Tells the register whose goods these are. */
  function answer(label: 'Same customer' | 'Another customer') {
    const [, message, buttons] = alert.mock.calls.find(([title]) => title === 'Same customer?')!
    expect(message).toMatch('2,000.00 by M-Pesa (****5678) for the same goods')
    buttons.find(({ text }: { text: string }) => text === label).onPress()
  }
  function charge(...whose: Parameters<typeof answer>) {
    const goOn = jest.fn()
    askWhoseGoods(till.cart, alert, goOn)
    expect(goOn).not.toHaveBeenCalled()
    answer(...whose)
    expect(goOn).toHaveBeenCalled()
  }

  test.each([
    { why: 'before', goOn: [payCash, pay, () => checkPhoneRequests(till)] },
    { why: 'while', goOn: [pay, () => Promise.all([checkPhoneRequests(till), payCash()])] },
  ])('the same customer pays cash $why the phone pays: one of the two is the sale', async ({ goOn }) => {
    charge('Same customer')
    for (const step of goOn) await step()
    await expectOnePaidTwice()
  })

  test('it is still their sale after the next restart', () => {
    charge('Same customer')
    jest.isolateModules(() => {
      jest.doMock('./stored-requests', () => storedRequests)
      jest.doMock('@/services/platform/kv-storage', () => ({ kvStorage }))
      jest.doMock('@/services/domain/cart/ticket-payment', () => ({ findTicketIdOf }))
      const restarted = jest.requireActual<typeof import('./sale-id')>('./sale-id')
      expect(restarted.findSaleId(lines())).toBe(listPhoneRequests()[0]!.saleId)
      expect(restarted.wasCutOff(listPhoneRequests()[0]!)).toBe(true)
    })
  })

  test("another customer's cash for the same goods is a sale of its own", async () => {
    charge('Another customer')
    await payCash()
    pay()
    await checkPhoneRequests(till)
    await until(async () => (await readSales()).length === 2)
  })

  test('the phone had paid just before: only the cash is to be given back', async () => {
    const [request] = listPhoneRequests()
    till.cart.getState().clearCart()
    pay()
    await checkPhoneRequests(till)
    // The app ended before it could forget the request.
    savePhoneRequest(request!)
    ringUp()
    charge('Same customer')
    await payCash()
    alert.mockClear()
    await checkPhoneRequests(till)
    expect(told()).toEqual(['Payment Successful'])
    expect(lines()).toEqual([])
    await expectOnePaidTwice()
  })

  test.each([
    { whose: 'Same customer', left: 0 },
    { whose: 'Another customer', left: 1 },
  ] as const)(
    'the phone pays while the goods are in the cart. $whose: $left left',
    async ({ whose, left }) => {
      pay()
      await checkPhoneRequests(till)
      answer(whose)
      expect(lines()).toHaveLength(left)
      if (left === 0) ringUp()
      await payCash()
      await until(async () => (await readSales()).length === 2)
    },
  )
})

test('what was rung up while the customer paid is still to be charged', async () => {
  await press(() => [ringUp(), pay()])
  await expectOneSale()
  expect(till.cart.getState()).toMatchObject({ items: [{ quantity: 2 }], total: 2000 })
  await throughSuccessScreen(handOver.mock.calls[0][1])
  expect(till.cart.getState().total).toBe(2000)
})

test.each([
  { total: 10_000, asked: [3333, 3333, 3334], discount: 0 },
  { total: 100.5, asked: [33, 33, 34], discount: 0.5 },
])('three phones pay $total in whole shillings, and all that they pay is recorded', async (row) => {
  const { total, asked, discount } = row
  split.startEqual(total, 3, { cartItems: lines() })
  for (let part = 0; part < 3; part++) {
    await press(pay, { amount: split.currentAmount() })
    await throughSuccessScreen(handOver.mock.lastCall![1])
  }
  expect(gateway.asked).toMatchObject(asked.map((amount) => ({ body: { details: { amount } } })))
  const amount = total - discount
  const parts = asked.map((part) => ({ amount: part }))
  await expectOneSale({ amount, discount_amount: discount, payment_parts: parts })
})

const readTickets = async () =>
  (await supabase.from('saved_orders').select('id').eq('location_id', shop.locationId).throwOnError()).data
async function saveAndRecall(request: Partial<TicketRequest> = {}) {
  const earlier = (await readTickets()).map(({ id }) => id)
  await saveAsTicket(till.cart, { name: 'Juma', ...request })
  const ticket = (await readTickets()).find(({ id }) => !earlier.includes(id))!
  await till.cart.getState().recallOrder(ticket.id)
  return ticket.id
}

test('an alert says whose payment it is even when this device no longer has the ticket', async () => {
  const { id } = await openTicket()
  await till.cart.getState().prepareTicketForPayment({ id, name: 'Juma', items: lines() })
  await pressAndLoseTouch()
  till.cart.getState().clearCart()
  for (const table of ['saved_orders', 'cached_saved_orders']) await safeExecuteQuery(`DELETE FROM ${table}`)
  pay()
  await checkPhoneRequests(till)
  expect(alert.mock.lastCall![0]).toBe('Table 4: Payment Successful')
})

describe('paid when no sheet is open, the kitchen gets as many slips as it lacks', () => {
  const half = { amount: 1000 }
  let printer: TestPrinter
  beforeEach(async () => {
    printer = await startPrinter()
    await assignPrinter(printer.record)
    useAppStore.setState({ userProfile: { business_type: 'Fast food' } as BusinessProfile })
  })
  afterEach(async () => {
    jest.mocked(Date.now).mockRestore?.()
    useAppStore.setState({ userProfile: null })
    await printer.switchOff()
  })
  const beginSplit = () => split.startEqual(2000, 2, { cartItems: lines() })
  async function payHalfAndPrint() {
    beginSplit()
    const { handedOver, progress } = await payCash('split')
    await printKitchenTicket(handedOver, progress.getState().sale)
    // Until then the register takes the next print for a second tap.
    const later = Date.now() + 10_000
    jest.spyOn(Date, 'now').mockReturnValue(later)
    await pressAndLoseTouch(half)
  }

  test.each([
    { sale: 'a sale', begin: () => pressAndLoseTouch(), slips: 1 },
    {
      sale: 'a sale before the kind of business is known',
      async begin() {
        await pressAndLoseTouch()
        till = { cart: createCart(), alert }
        useAppStore.setState({ userProfile: null })
      },
      slips: 1,
    },
    {
      sale: 'the last part of a split',
      async begin() {
        beginSplit()
        await payCash('split')
        await pressAndLoseTouch(half)
      },
      slips: 1,
      named: /Ticket [0-9A-Z]{8}\n/,
    },
    {
      sale: 'the last part of a split whose food was ordered after the first',
      begin: payHalfAndPrint,
      slips: 1,
    },
    {
      sale: 'a ticket, which another register has printed',
      async begin() {
        await pressAndLoseTouch()
        useAuthStore.getState().setUser((await supabase.auth.getUser()).data.user)
        await saveAsTicket(till.cart, { name: 'Juma' })
      },
      slips: 0,
    },
    {
      sale: 'what was added to a ticket that was charged at once',
      async begin() {
        useAuthStore.getState().setUser((await supabase.auth.getUser()).data.user)
        await saveAndRecall()
        ringUp()
        await pressAndLoseTouch({ amount: 4000 })
      },
      slips: 1,
      named: /Juma\n/,
    },
    {
      sale: 'more of a dish on a ticket that this register has printed',
      async begin() {
        useAuthStore.getState().setUser((await supabase.auth.getUser()).data.user)
        await saveAndRecall({ autoPrint: true })
        till.cart.getState().updateItemQuantity(lines()[0]!.id, 4)
        await pressAndLoseTouch({ amount: 4000 })
      },
      slips: 2,
      named: /Juma\n/,
    },
    {
      sale: 'what was added to a ticket, and saved before the phone has paid',
      async begin() {
        useAuthStore.getState().setUser((await supabase.auth.getUser()).data.user)
        await saveAndRecall()
        ringUp()
        await pressAndLoseTouch({ amount: 4000 })
        await updateTicket(till.cart, { name: 'Juma' })
      },
      slips: 0,
    },
    {
      sale: 'what was added to a ticket, and printed once its first guest had paid',
      async begin() {
        useAuthStore.getState().setUser((await supabase.auth.getUser()).data.user)
        await saveAndRecall()
        ringUp()
        await payHalfAndPrint()
      },
      // The dishes of the ticket and the added ones, as one slip.
      slips: 1,
    },
    {
      sale: 'a sale of a shop that has no kitchen',
      async begin() {
        await pressAndLoseTouch()
        useAppStore.setState({ userProfile: { business_type: 'Retail' } as BusinessProfile })
      },
      slips: 0,
    },
  ])('$sale: $slips', async ({ begin, slips, named = /./ }) => {
    await begin()
    pay()
    await checkPhoneRequests(till)
    expect(told()).toEqual(['Payment Successful'])
    await until(async () => printer.jobs.length >= slips)
    // A slip too many would stand before the second of these.
    for (const name of ['Tea', 'Coffee'])
      await KitchenAutoPrinter.printWholeOrder([{ name }], { ticketId: randomUUID(), ticketName: '' })
    const ofSale = printer.jobs.filter((slip) => /2 x (Chapati|Soda)/.test(slip))
    expect(ofSale).toEqual(Array.from({ length: slips }, () => expect.stringMatching(named)))
  })

  test('a slip that waits for its printer is told of', async () => {
    const notices: string[] = []
    const stop = appEvents.on('STAFF_NOTICE', (text) => void notices.push(text))
    await pressAndLoseTouch()
    await printer.switchOff()
    pay()
    await checkPhoneRequests(till)
    await until(async () => notices.length > 0)
    expect(notices).toEqual([expect.stringMatching(/^Not printed yet: ticket "/)])
    stop()
  })
})

describe('during a split', () => {
  const part = { amount: 1000 }
  const mixed = { api_source: 'SPLIT', payment_parts: [part, part] }
  beforeEach(() => split.startEqual(2000, 2, { cartItems: lines() }))

  test('it pays the part, once', async () => {
    await press(pay, part)
    await throughSuccessScreen(handOver.mock.calls[0][1])
    expect(split.paidAmount()).toBe(1000)
    expect(await readSales()).toEqual([])
    await payCash('split')
    await expectOneSale({ ...mixed, response_desc: expect.stringContaining(gateway.asked[0]!.reference) })
  })

  test('a last part that is paid late ends the split and empties its cart', async () => {
    await payCash('split')
    await pressAndLoseTouch(part)
    pay()
    await checkPhoneRequests(till)
    await expectOneSale(mixed)
    expect(lines()).toEqual([])
  })

  test('it is the sale of whoever took its last part, not of whoever works when that is paid', async () => {
    const workAs = (id: string) =>
      useTeamStore.setState({
        currentTeamMember: { id } as TeamMember,
        currentSession: { id, team_member_id: id, is_active: true } as ClockSession,
      })
    const [baraka, neema] = [await addMember('Baraka'), await addMember('Neema')]
    workAs(baraka)
    await payCash('split')
    await pressAndLoseTouch(part)
    workAs(neema)
    pay()
    await checkPhoneRequests(till)
    useTeamStore.setState({ currentTeamMember: null, currentSession: null })
    await expectOneSale({ ...mixed, team_member_id: baraka })
  })

  test.each([
    { why: 'half of it was paid in cash', meanwhile: () => payCash('split') },
    {
      why: 'the split was begun anew, and half of it paid in cash',
      meanwhile() {
        split.startEqual(2000, 2, { cartItems: lines() })
        return payCash('split')
      },
    },
  ])('a phone that pays when $why has paid the other half', async ({ meanwhile }) => {
    await pressAndLoseTouch(part)
    await meanwhile()
    pay()
    await checkPhoneRequests(till)
    expect(told()).toEqual(['Payment Successful'])
    // The other half may be another guest's.
    expect(JSON.stringify(till.alert.mock.calls)).toMatch(/somebody else owes that one/)
    await expectOneSale(mixed)
    expect(lines()).toEqual([])
  })

  test('after cash has paid the part, the phone that was asked pays the next one, and is not asked again', async () => {
    await pressAndLoseTouch(part)
    await payCash('split')
    await press(pay, part)
    expect(gateway.asked).toHaveLength(1)
    await throughSuccessScreen(handOver.mock.lastCall![1])
    await expectOneSale(mixed)
  })

  test('the next guest is asked on their own phone, and what the first phone pays late is to be given back', async () => {
    await pressAndLoseTouch(part)
    await payCash('split')
    pay()
    await press(pay, { ...part, phone: '255713999888' })
    expect(gateway.asked).toHaveLength(2)
    await throughSuccessScreen(handOver.mock.lastCall![1])
    await checkPhoneRequests(till)
    expect(told()).toEqual(['Paid Twice'])
    await expectOneSale(mixed)
  })

  test('a phone that has paid late is not asked for the next part: its money pays that, and the cashier reads so', async () => {
    await pressAndLoseTouch(part)
    await payCash('split')
    pay()
    await press(undefined, part)
    expect(gateway.asked).toHaveLength(1)
    expect(handOver).toHaveBeenCalledTimes(1)
    expect(JSON.stringify(till.alert.mock.calls)).toMatch(/somebody else owes that one/)
  })

  test('nobody is to give back a part that was counted just before the app ended', async () => {
    await pressAndLoseTouch(part)
    const [request] = listPhoneRequests()
    pay()
    await checkPhoneRequests(till)
    savePhoneRequest(request!)
    await checkPhoneRequests(till)
    expect(split.paidAmount()).toBe(1000)
    expect(JSON.stringify(till.alert.mock.calls)).not.toMatch(/give this back/)
  })

  test('a late phone that pays less than is due leaves the rest due', async () => {
    split.startByAmount(2000, 500, { cartItems: lines() })
    await pressAndLoseTouch({ amount: 500 })
    await payCash('split')
    pay()
    await checkPhoneRequests(till)
    expect([split.paidAmount(), split.currentAmount()]).toEqual([1000, 1000])
    await payCash('split')
    await expectOneSale({ payment_parts: [{ amount: 500 }, { amount: 500 }, part] })
  })

  test('a late phone that pays more than is due has paid twice', async () => {
    split.startByAmount(2000, 1500, { cartItems: lines() })
    await pressAndLoseTouch({ amount: 1500 })
    await payCash('split')
    pay()
    await checkPhoneRequests(till)
    expect(split.paidAmount()).toBe(1500)
    expect(told()).toEqual(['Paid Twice'])
  })

  test.each([
    { sale: 'ticket', hold: saveAndRecall },
    { sale: 'cart', hold: async () => undefined },
  ])(
    'a first guest who pays after the next customer was served has paid a part of the $sale',
    async (row) => {
      split.reset()
      const ticketId = await row.hold()
      split.startEqual(2000, 4, { cartItems: lines() })
      await pressAndLoseTouch({ amount: 500 })
      till.cart.getState().clearCart() // the next customer, who pays in parts too
      ringUp()
      split.startEqual(2000, 2, { cartItems: lines() })
      await payCash('split')
      pay()
      await checkPhoneRequests(till)
      expect([split.paidAmount(), told()]).toEqual([1000, ['Payment Successful']])
      expect(alert.mock.lastCall![1]).toContain('1,500.00 is still due')
      const whose = ticketId ? 'Juma' : '2 × Chapati'
      expect(alert.mock.lastCall![0]).toBe(`${whose}: Payment Successful`)
      expect(alert.mock.lastCall![1]).toContain(`(****5678) for "${whose}".`)
      await payCash('split')
      await expectOneSale({ payment_parts: [part, part] })

      split.takeUp(useSplitPaymentStore.getState().waiting[0]!.checkoutSessionId)
      for (let guest = 2; guest <= 4; guest++) await payCash('split')
      expect(await until(async () => (await readSales()).length > 1 && readSales())).toHaveLength(2)
      if (ticketId) await until(async () => (await readBackendTicket(ticketId)).status === 'completed')
    },
  )

  test('four phones that are asked at once pay it to its end, in whole shillings', async () => {
    split.startEqual(10_001, 4, { cartItems: lines() })
    for (const guest of [1, 2, 3, 4])
      await pressAndLoseTouch({ amount: split.currentAmount(), phone: `25571234567${guest}` })
    for (const request of gateway.asked) request.status = 'completed'
    await checkPhoneRequests(till)
    // Each owes a part of their own.
    expect(JSON.stringify(alert.mock.calls)).not.toMatch(/give this back/)
    await expectOneSale({ amount: 10_000, discount_amount: 1 })
  })

  test('a sale that went to a ticket while its first guest was asked goes on there', async () => {
    await pressAndLoseTouch(part)
    await saveAsTicket(till.cart, { name: 'Juma' })
    const { id } = (await readTickets())[0]!
    pay()
    await checkPhoneRequests(till)
    await till.cart.getState().recallOrder(id)
    split.takeUp(useSplitPaymentStore.getState().waiting[0]!.checkoutSessionId)
    await payCash('split')
    await expectOneSale(mixed)
    await until(async () => (await readBackendTicket(id)).status === 'completed')
  })

  test('a part of a ticket that another register has charged whole is paid twice, and both are told', async () => {
    split.reset()
    const id = (await saveAndRecall())!
    split.startEqual(2000, 4, { cartItems: lines() })
    await payCash('split')
    await pressAndLoseTouch({ amount: 500 })
    const change = { status: 'completed', paid_by: randomUUID() }
    await supabase.from('saved_orders').update(change).eq('id', id).throwOnError()
    pay()
    await checkPhoneRequests(till)
    expect(told()).toEqual(['Paid Twice'])
    expect(split.hasNextPart()).toBe(false)
    expect(await readUncounted()).toMatchObject({ amount: 500 })
    await until(async () => (await readBackendTicket(id)).paid_again_by.length > 0)
  })

  test('the phone of the sale in the cart leaves alone the ticket that is charged in parts meanwhile', async () => {
    split.reset()
    await pressAndLoseTouch()
    split.startEqual(900, 3, { cartItems: [{ ...lines()[0]!, id: 'fish', ticketId: 'ali' }] })
    ringUp()
    pay()
    await checkPhoneRequests(till)
    expect([split.currentAmount(), lines().length]).toEqual([300, 1])
    expect(alert.mock.lastCall![1]).toContain('still to be paid: 2 × Chapati.')
  })

  test('a phone that pays the whole ends a split that came back without its cart, and closes its sheet', async () => {
    split.reset()
    await pressAndLoseTouch()
    split.startEqual(2000, 2, { cartItems: lines() })
    const saleId = saleIdOf(lines())
    till = { cart: createCart(), alert }
    const closeSheet = jest.fn()
    const stop = appEvents.on('PAID_IN_BACKGROUND', closeSheet)
    pay()
    await checkPhoneRequests(till)
    stop()
    expect(closeSheet.mock.calls).toEqual([[saleId]])
    expect(split.hasNextPart()).toBe(false)
    await expectOneSale()
  })

  test('the money for a split that was given up stands among the transactions, and is no sale', async () => {
    await pressAndLoseTouch(part)
    split.giveUp()
    pay()
    await checkPhoneRequests(till)
    expect(await readUncounted()).toMatchObject({ ...part, payment_status: 'Unfinished', payment_items: [] })
    expect(await readSales()).toEqual([])
  })
})
