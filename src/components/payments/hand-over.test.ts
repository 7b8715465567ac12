import '@test/register-settings'

import { findHandOver } from '@/services/app/checkout/stored-hand-over'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'

import { navigateToCashPaymentSuccess, navigateToManualPaymentSuccess } from './hand-over'
import { readPaymentSuccessParams } from '@/services/app/checkout/payment-success-params'

const lines = [{ id: 'line', name: 'Tea', quantity: 2, totalPrice: 100 }] as CartLine[]
const router = { replace: jest.fn(), push: jest.fn(), canDismiss: () => true }
const address = () => router.replace.mock.lastCall?.[0]
const handedOver = () => findHandOver(address().params.id)!

beforeEach(() => {
  jest.spyOn(console, 'log').mockImplementation()
  router.replace.mockClear()
  useSplitPaymentStore.getState().reset()
})

test('a cash sale waits on the device, everything as text, and the address carries its id alone', () => {
  navigateToCashPaymentSuccess({ router, amount: 99.5, cartItems: lines, customerId: undefined })
  const id = expect.stringMatching(/^[0-9a-f-]{36}$/)
  expect(address()).toEqual({ pathname: '/(auth)/(modals)/payment-success', params: { id } })
  expect(handedOver()).toMatchObject({
    id,
    params: {
      amount: '99.5',
      paymentType: 'Cash Payment',
      paymentMethod: 'Cash',
      reference: '',
      paymentId: '',
      pending: '1',
      cartItems: JSON.stringify(lines),
      source: 'library',
      discount: '0',
    },
  })
})

test('each sale has its own identity', () => {
  const identities = [1, 2].map(() => {
    navigateToCashPaymentSuccess({ router, amount: 1 })
    return handedOver().id
  })
  expect(new Set(identities).size).toBe(2)
})

test('a part of a split says so', () => {
  useSplitPaymentStore.getState().startEqual(100, 2, { cartItems: lines })
  navigateToCashPaymentSuccess({ router, amount: 50 })
  expect(handedOver().params).toMatchObject({ pending: 'split', amount: '50' })
  navigateToManualPaymentSuccess({ router, amount: 50, paymentType: 'Cheque' })
  expect(handedOver().params).toMatchObject({ pending: 'split', paymentMethod: 'Cheque' })
})

test('a payment tracked by hand is named by its type, and may go to the caller instead', () => {
  const onRecorded = jest.fn()
  const cartItems = JSON.stringify(lines)
  const sale = { router, amount: 100, paymentType: 'Complimentary', discount: null, cartItems }
  navigateToManualPaymentSuccess({ ...sale, source: 'tickets', onRecorded })
  const [payment, params] = onRecorded.mock.lastCall
  expect(payment).toEqual({ id: '', reference: '' })
  expect(params).toMatchObject({
    paymentMethod: 'Complimentary',
    source: 'tickets',
    customerName: '',
    customerPhone: '',
    cartItems,
  })
  expect(params).not.toHaveProperty('discount')
  expect(router.replace).not.toHaveBeenCalled()
})

const nothing = { amount: 0, paymentType: 'Payment', paymentMethod: '', paymentId: null, pending: 'recorded' }

test.each([
  { params: {}, read: { ...nothing, cartItems: [], discount: 0, change: 0, reference: '' } },
  { params: { amount: '12.50', paymentId: '10000000007' }, read: { amount: 12.5, paymentId: 10000000007 } },
  { params: { pending: 'TRUE' }, read: { pending: 'record' } },
  { params: { pending: 'Split' }, read: { pending: 'split' } },
  { params: { pending: '0' }, read: { pending: 'recorded' } },
  { params: { pending: 'mobile_money' }, read: { pending: 'recorded' } },
  { params: { pending: 'constructor' }, read: { pending: 'recorded' } },
  { params: { cartItems: 'not JSON' }, read: { cartItems: [] } },
  { params: { cartItems: '{"id":"line"}' }, read: { cartItems: [] } },
  { params: { cartItems: JSON.stringify(lines) }, read: { cartItems: lines } },
  { params: { cartItems: lines }, read: { cartItems: lines } },
])('the success screen reads $params as $read', ({ params, read }) => {
  expect(readPaymentSuccessParams(params)).toMatchObject(read)
})
