import { DEFAULT_LOCATION_POS_POLICY } from '@/services/domain/pos-policy/evaluate'
import {
  defaultPaymentPreferences,
  type PaymentMethodId,
  type PaymentPreferences,
  paymentProviders,
} from '@/constants/payment-methods'
import type { PosRuntimeDecision, PosRuntimeMode } from '@/types/pos-policy'

import { allowedPayments, paymentRows } from './payment-rows'

const all = { cash: true, card: true, cardOnline: true }
const none = { cash: false, card: false, cardOnline: false }

test.each<{
  why: string
  mode: PosRuntimeMode
  terminalLocked?: boolean
  restricted?: object
  allowed: object
}>([
  { why: 'online', mode: 'online-verified', allowed: all },
  { why: 'locked', mode: 'online-verified', terminalLocked: true, allowed: none },
  { why: 'offline', mode: 'offline-full', allowed: { ...all, cardOnline: false } },
  { why: 'blocked', mode: 'offline-blocked', allowed: none },
  {
    why: 'restricted to cash',
    mode: 'offline-restricted',
    restricted: { allowRestrictedCash: true, allowRestrictedOfflineCard: false },
    allowed: { ...none, cash: true },
  },
  {
    why: 'restricted to cards',
    mode: 'offline-restricted',
    restricted: { allowRestrictedCash: false, allowRestrictedOfflineCard: true },
    allowed: { ...none, card: true },
  },
])('a register that is $why takes $allowed', ({ mode, terminalLocked = false, restricted, allowed }) => {
  const policy = { ...DEFAULT_LOCATION_POS_POLICY, ...restricted }
  expect(allowedPayments({ decision: { mode } as PosRuntimeDecision, policy, terminalLocked })).toEqual(
    allowed,
  )
})

const { lipaNamba, card, deliveryService, kenyaMobileMoney } = paymentProviders

function preferencesWithout(...off: PaymentMethodId[]): PaymentPreferences {
  const preferences = { ...defaultPaymentPreferences }
  for (const id of off) preferences[id] = { ...preferences[id], enabled: false }
  return preferences
}

test.each([
  {
    countryId: 'TZ',
    off: [],
    titles: 'Lipa Namba, Mobile Money, Card, Delivery, Complimentary, Credit Sale, More',
  },
  { countryId: undefined, off: [], titles: 'Lipa Namba, Card, Delivery, Complimentary, Credit Sale, More' },
  { countryId: 'KE', off: [], titles: 'Card, Mobile Money, Complimentary, Credit Sale, More' },
  { countryId: 'KE', off: kenyaMobileMoney, titles: 'Card, Complimentary, Credit Sale, More' },
  {
    countryId: 'TZ',
    off: [...lipaNamba, ...card, ...deliveryService],
    titles: 'Mobile Money, Complimentary, Credit Sale, More',
  },
  { countryId: null, off: Object.keys(defaultPaymentPreferences) as PaymentMethodId[], titles: 'More' },
])('a business in $countryId without $off is offered $titles', ({ countryId, off, titles }) => {
  const rows = paymentRows({
    countryId,
    preferences: preferencesWithout(...off),
    allowed: all,
    isOnline: true,
  })
  expect(rows.map(({ title }) => title).join(', ')).toBe(titles)
})

test('a list holds the providers that are in use, in a fixed order', () => {
  const preferences = preferencesWithout('airtelLipa', 'nmb', 'dukaDirect')
  const rows = paymentRows({ countryId: 'TZ', preferences, allowed: all, isOnline: true })
  expect(rows.flatMap(({ opens }) => (opens?.name === 'provider' ? [opens] : []))).toMatchObject([
    { paymentCategory: 'Lipa Namba', providers: ['Voda Lipa', 'Tigo Lipa', 'Halotel', 'Selcom pay'] },
    { paymentCategory: 'Mobile Money', providers: ['Airtel Money', 'M-Pesa', 'Mixx by Yas', 'Halotel'] },
    {
      paymentCategory: 'Card Payments',
      providers: ['CRDB', 'SELCOM', 'ABSA', 'EXIM', 'DTB', 'Stanbic', 'PesaPal'],
    },
    { paymentCategory: 'Delivery Service', providers: ['Piki', 'Chat Soko'] },
  ])
})

test.each([
  { allowed: none, enabled: 'Delivery, Complimentary, More' },
  { allowed: { ...all, cardOnline: false }, enabled: 'Lipa Namba, Card, Delivery, Complimentary, More' },
])('with $allowed allowed, $enabled can be pressed', ({ allowed, enabled }) => {
  const rows = paymentRows({ countryId: 'TZ', preferences: preferencesWithout(), allowed, isOnline: false })
  expect(rows.flatMap(({ title, isEnabled }) => (isEnabled ? [title] : [])).join(', ')).toBe(enabled)
})
