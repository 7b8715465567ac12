import type { User } from '@supabase/supabase-js'
import { QueryClientProvider } from '@tanstack/react-query'
import { act, waitFor } from '@testing-library/react-native'
import { renderRouter } from 'expo-router/testing-library'
import type { ReactNode } from 'react'
import { Alert } from 'react-native'

import { POSCartContext } from '@/hooks/usePOSCart'
import {
  findDuePart,
  forgetPhoneRequest,
  savePhoneRequest,
  listPhoneRequests,
  type PhoneRequest,
} from '@/services/app/checkout/phone-requests/stored-requests'
import { thisRun } from '@/services/app/checkout/this-run'
import { saleIdOf } from '@/services/domain/cart/cart-line'
import { createCart, type POSCart } from '@/services/domain/cart/cart-store'
import { currentSaleOrigin } from '@/services/domain/payments/make-sale'
import { queryClient } from '@/services/platform/query-client'
import { useAuthStore } from '@/store/useAuthStore'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import { listSplits, useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { CartCustomer, CartLineModifier, PaymentContext } from '@/types/cart'

import { anItem, aVariation } from '@test/catalog'
import { aMember, aRole } from '@test/team'
import { useCharge } from './useCharge'

const tea = anItem({ variations: [aVariation({ price: 50 })] })
const soup = anItem({ name: 'Soup', variations: [aVariation({ price: 30 })] })
const alert = jest.spyOn(Alert, 'alert').mockImplementation()

/** A cart with two teas, and what a press on its button does. */
function openCart() {
  const cart = createCart()
  cart.getState().addItem(tea, null, 2)
  const collected: PaymentContext[] = []
  const wrapper = ({ children }: { children: ReactNode }) => (
    <QueryClientProvider client={queryClient}>
      <POSCartContext value={cart}>{children}</POSCartContext>
    </QueryClientProvider>
  )
  const button: Partial<ReturnType<typeof useCharge>> = {}
  function Button() {
    Object.assign(
      button,
      useCharge((payment) => collected.push(payment)),
    )
    return null
  }
  renderRouter({ index: Button }, { wrapper })
  return {
    change: (edit: (cart: POSCart) => void) => act(() => edit(cart.getState())),
    holdTicket: () => act(() => cart.setState({ currentTicketId: 'table-4' })),
    items: () => cart.getState().items,
    collected,
    charge: () => button.handleChargePress!(),
    isRefused: () => button.isRefused,
  }
}

const answerAlert = (label: string) =>
  alert.mock.lastCall?.[2]?.find(({ text }) => text === label)?.onPress?.()

const cash = { paymentType: 'Cash Payment', paymentMethod: 'Cash' }

beforeEach(() => {
  alert.mockClear()
  listPhoneRequests().forEach(forgetPhoneRequest)
  useSplitPaymentStore.getState().reset()
  useTeamStore.setState({ ...useTeamStore.getInitialState(), sessionReadiness: 'ready' })
  useCheckoutSettingsStore.setState({ allowOwnerCheckout: true })
})

test('the whole sale goes to the payment', () => {
  const { change, items, collected, charge } = openCart()
  change((cart) => {
    cart.applyPresetDiscount({ id: 'opening-week', name: 'Opening week', type: 'amount', amount: 10 })
    cart.setSelectedCustomer({ id: 'asha' } as CartCustomer)
  })
  charge()
  const sale = { amount: 90, discount: 10, discountId: 'opening-week', customerId: 'asha' }
  expect(collected).toEqual([{ ...sale, cartItems: items(), source: 'library' }])
})

const owner = aMember({ user_id: 'ada', business_owner_id: 'ada' })
const roleWith = (charge_cart: boolean) => aRole({ permissions: { pos: { update: true, charge_cart } } })

test.each([
  {
    who: 'the owner, where owners may not charge',
    member: owner,
    allowOwnerCheckout: false,
    isRefused: true,
  },
  { who: 'the owner elsewhere', member: owner, allowOwnerCheckout: true, isRefused: false },
  { who: 'nobody in particular', member: null, allowOwnerCheckout: false, isRefused: false },
  { who: 'a member who may charge', role: roleWith(true), allowOwnerCheckout: false, isRefused: false },
  { who: 'a member who may not', role: roleWith(false), allowOwnerCheckout: true, isRefused: true },
])('charged by $who: refused $isRefused', ({ role, member, allowOwnerCheckout, isRefused }) => {
  useCheckoutSettingsStore.setState({ allowOwnerCheckout })
  useTeamStore.setState({
    currentTeamMember: role ? aMember({ job_role_id: role.id }) : member,
    jobRoles: role ? [role] : [],
  })
  expect(openCart().isRefused()).toBe(isRefused)
})

test('whoever may not complete tickets does not do so by way of the cart', () => {
  const role = aRole({ permissions: { pos: { update: true, complete_ticket: false, charge_cart: true } } })
  useTeamStore.setState({ currentTeamMember: aMember({ job_role_id: role.id }), jobRoles: [role] })
  const { holdTicket, collected, charge, isRefused } = openCart()
  expect(isRefused()).toBe(false)
  holdTicket()
  expect(isRefused()).toBe(true)
  charge()
  expect(collected).toEqual([])
})

test('a phone that may still pay for the same goods after a restart is asked about first', () => {
  const { items, collected, charge } = openCart()
  const sale = { amount: 100, cartItems: items(), paymentType: 'M-Pesa', phone: '255712345678' }
  const request = { key: 'left', sale, saleId: 'before', sentAt: Date.now(), part: null, run: 'earlier' }
  savePhoneRequest({ ...request, origin: currentSaleOrigin() } as PhoneRequest)
  charge()
  expect(collected).toEqual([])
  answerAlert('Another customer')
  expect(collected).toMatchObject([{ amount: 100 }])
  charge()
  expect(collected).toHaveLength(2)
})

test('a split of this very cart goes on with the part that is due', () => {
  const { collected, charge } = openCart()
  charge()
  useSplitPaymentStore.getState().startByAmount(100, 30, collected[0]!)
  useSplitPaymentStore.getState().commitCurrentPart(cash)
  charge()
  expect(collected[1]).toMatchObject({ amount: 70, cartItems: collected[0]!.cartItems })
})

test('a split with nothing paid does not set the amount of a changed cart', () => {
  const { change, collected, charge } = openCart()
  charge()
  useSplitPaymentStore.getState().startEqual(100, 2, collected[0]!)
  change((cart) => cart.addItem(tea))
  charge()
  expect(useSplitPaymentStore.getState().isActive).toBe(false)
  expect(collected[1]).toMatchObject({ amount: 150 })
})

describe('of a sale whose customer has yet to confirm on the phone', () => {
  const asha = { id: 'asha' } as CartCustomer
  const question = () => alert.mock.lastCall?.slice(0, 2).join(' ')

  function savePhone(payment: PaymentContext) {
    const sale = { ...payment, paymentType: 'M-Pesa', phone: '255712345678' }
    const saleId = saleIdOf(payment.cartItems ?? [])
    const request = { key: 'lunch', sale, saleId, sentAt: Date.now(), part: null, run: thisRun }
    savePhoneRequest({ ...request, origin: currentSaleOrigin() } as PhoneRequest)
  }
  function askPhone() {
    const cart = openCart()
    cart.change(({ setSelectedCustomer }) => setSelectedCustomer(asha))
    cart.charge()
    savePhone(cart.collected[0]!)
    // The sheet is closed, and opened again for the same sale.
    cart.charge()
    expect(cart.collected[1]).toEqual(cart.collected[0])
    expect(alert).not.toHaveBeenCalled()
    return cart
  }

  test.each([
    {
      what: 'more of the same',
      add: (cart: POSCart) => cart.addItem(tea),
      order: { quantity: 1 },
      amount: 50,
    },
    { what: 'another dish', add: (cart: POSCart) => cart.addItem(soup), order: { name: 'Soup' }, amount: 30 },
  ])('$what is charged alone when it is for the next customer', ({ add, order, amount }) => {
    const { change, charge, collected, items } = askPhone()
    const [request] = listPhoneRequests()
    change(add)
    charge()
    expect(question()).toMatch(/^Whose order is this\?.*\$100\.00 by M-Pesa.*5678.*\(\d × /)
    expect(collected).toHaveLength(2)
    answerAlert('Next customer')
    expect(collected[2]).toMatchObject({ amount, customerId: undefined, cartItems: [order] })
    // What the phone pays is another sale, as it was.
    expect(listPhoneRequests()).toEqual([request])
    expect(saleIdOf(items())).not.toBe(request!.saleId)
  })

  test('all of it is charged, as the same sale, when it is for the same one', () => {
    const { change, charge, collected, items } = askPhone()
    change((cart) => cart.addItem(soup))
    charge()
    answerAlert('Same customer')
    expect(collected[2]).toMatchObject({ amount: 130, customerId: 'asha', cartItems: items() })
    // So the first request is surplus once this is paid.
    expect(saleIdOf(items())).toBe(listPhoneRequests()[0]!.saleId)
    // The sheet is closed, and opened again.
    charge()
    expect(collected[3]).toEqual(collected[2])
    change((cart) => cart.applyDiscount(30))
    charge()
    expect(collected[4]).toMatchObject({ amount: 100 })
    expect(alert).toHaveBeenCalledTimes(1)

    // The phone was not asked for the soup. So that must stay in the cart, or nobody would pay for it.
    change((cart) => cart.addItem(tea))
    charge()
    expect(question()).toContain('(1 × Chapati, 1 × Soup)')
    expect(collected).toHaveLength(5)
  })

  test('what was added to a ticket in the cart is charged alone too', async () => {
    const { change, charge, collected, holdTicket, items } = openCart()
    const ticketLine = {
      id: 'line',
      item_id: '',
      variation_id: '',
      quantity: 2,
      price_per_unit: 50,
      total_price: 100,
    }
    const ticket = { id: 'table-4', items: items().map((line) => ({ ...line, ticketLine })) }
    await act(async () => change((cart) => void cart.prepareTicketForPayment(ticket)))
    holdTicket()
    savePhone({ amount: 100, cartItems: items() })
    change((cart) => cart.addItem(soup))
    charge()
    answerAlert('Next customer')
    expect(collected).toMatchObject([{ amount: 30, cartItems: [{ name: 'Soup' }] }])
  })

  test('the next customer keeps their own discount', () => {
    const { change, charge, collected } = askPhone()
    change((cart) => (cart.addItem(soup), cart.applyDiscount(5)))
    charge()
    answerAlert('Next customer')
    expect(collected[2]).toMatchObject({ amount: 25, discount: 5 })
  })

  test('the next customer keeps their own name', () => {
    const { change, charge, collected } = askPhone()
    change((cart) => (cart.addItem(soup), cart.setSelectedCustomer({ id: 'baraka' } as CartCustomer)))
    charge()
    answerAlert('Next customer')
    expect(collected[2]).toMatchObject({ amount: 30, customerId: 'baraka' })
  })
})

describe('of a sale that is paid in part', () => {
  beforeEach(() => useAuthStore.setState({ user: { id: 'owner' } as User }))
  function payPart({ collected, charge }: ReturnType<typeof openCart>) {
    charge()
    useSplitPaymentStore.getState().startByAmount(100, 30, collected[0]!)
    useSplitPaymentStore.getState().commitCurrentPart(cash)
  }

  test('the split waits while the next customer, who wants the same, is served at once', () => {
    const cart = openCart()
    payPart(cart)
    cart.change(({ clearCart, addItem }) => {
      clearCart()
      addItem(tea, null, 2)
    })
    cart.charge()
    expect(alert).not.toHaveBeenCalled()
    expect(cart.collected[1]).toMatchObject({ amount: 100, cartItems: cart.items() })
    expect(useSplitPaymentStore.getState()).toMatchObject({
      isActive: false,
      waiting: [{ totalAmount: 100 }],
    })
  })

  test('the next customer is not asked for the rest of it when their order was rung up on its cart', () => {
    const cart = openCart()
    payPart(cart)
    cart.change(({ addItem }) => addItem(tea))
    cart.charge()
    expect(alert.mock.lastCall?.[1]).toMatch(/\$30.00 has been taken.*\(1 × Chapati\)/)
    answerAlert('Next customer')
    expect(cart.collected[1]).toMatchObject({ amount: 50, cartItems: [{ quantity: 1 }] })
    expect(listSplits()).toMatchObject([{ totalAmount: 100, results: [{ amount: 30 }] }])
  })

  test.each(['Continue', 'Drop'])(
    '"%s" charges nothing when a phone has paid the rest meanwhile',
    (label) => {
      const cart = openCart()
      payPart(cart)
      cart.change(({ addItem }) => addItem(tea))
      cart.charge()
      answerAlert('Same customer')
      useSplitPaymentStore.getState().reset()
      answerAlert(label)
      expect(cart.collected).toHaveLength(1)
    },
  )

  test('the split is dropped only after a question, which also names a phone that may still pay', async () => {
    const cart = openCart()
    payPart(cart)
    const sale = { amount: 70, cartItems: cart.items(), paymentType: 'M-Pesa', phone: '255712345678' }
    const request = { key: 'asked', sale, saleId: saleIdOf(cart.items()), sentAt: Date.now() }
    savePhoneRequest({
      ...request,
      part: findDuePart(),
      run: 'this',
      origin: currentSaleOrigin(),
    } as PhoneRequest)
    cart.change(({ addItem }) => addItem(tea))

    cart.charge()
    answerAlert('Same customer')
    expect(alert.mock.lastCall?.[1]).toMatch(/\$30.00 has been taken.*may still pay \$70.00.*5678/s)
    expect(cart.collected).toHaveLength(1)
    answerAlert('Continue')
    expect(cart.collected[1]).toMatchObject({ amount: 70 })

    cart.charge()
    answerAlert('Drop')
    // Under the next payment sheet it would be read too late, and its money given to the next customer.
    await waitFor(() => expect(alert.mock.lastCall?.[1]).toContain('Give back $30.00 by Cash Payment'))
    expect(cart.collected).toHaveLength(2)
    answerAlert('OK')
    expect(cart.collected[2]).toMatchObject({ amount: 150, cartItems: cart.items() })
    expect(listSplits()).toEqual([])
  })
})

test('of a sale without a ticket, nothing is said to go on one', () => {
  const { change, items, collected, charge } = openCart()
  charge()
  useSplitPaymentStore.getState().startByAmount(100, 30, collected[0]!)
  useSplitPaymentStore.getState().commitCurrentPart(cash)
  const milk = { option_id: 'milk', name: 'Milk', type: 'addon', price: 5, quantity: 1 } as CartLineModifier
  change((cart) => cart.updateItemModifiers(items()[0]!.id, [milk]))
  charge()
  expect(alert.mock.lastCall![1]).toMatch(/ is still due\. [^\n]*$/)
})
