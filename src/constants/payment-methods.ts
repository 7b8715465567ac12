export interface PaymentMethodPreference {
  id: string
  name: string
  /** Whether the payment screens offer it. */
  enabled: boolean
  category: 'main' | 'more'
  icon: string
  description: string
  /** It can be switched on, but not used yet. */
  comingSoon?: boolean
  requiresInternet?: boolean
}

type Flags = Pick<PaymentMethodPreference, 'comingSoon' | 'requiresInternet'> & { enabled?: boolean }

const methodsOf =
  (category: PaymentMethodPreference['category']) =>
  (name: string, icon: string, description: string, flags: Flags = {}) => ({
    name,
    enabled: true,
    category,
    icon: `${icon}-outline`,
    description,
    ...flags,
  })
const main = methodsOf('main')
const more = methodsOf('more')

const comingSoon: Flags = { comingSoon: true }
const requiresInternet: Flags = { requiresInternet: true }
const notYet: Flags = { enabled: false, comingSoon: true, requiresInternet: true }

/** In the order of the settings screen. */
const methods = {
  cash: main('Cash', 'cash', 'Accept cash payments'),
  giftCard: main('Gift Card', 'gift', 'Accept gift cards'),
  invoice: main('Invoice', 'document-text', 'Generate invoices for payment'),
  creditSale: main(
    'Credit Sale',
    'time',
    'Allow customers to pay later or make partial payments',
    comingSoon,
  ),
  cheque: more('Cheque', 'document-text', 'Accept cheque payments'),
  otherGiftCard: more('Other Gift Card or Certificate', 'gift', 'Accept other gift cards'),
  otherPaymentTypes: more('Other Payment Types', 'wallet', 'Other payment methods'),
  complimentary: more('Complimentary', 'heart', 'Complimentary service (100% discount)'),
  mobileMoney: main('Mobile Money', 'phone-portrait', 'Mobile money payments', notYet),
  tapToPay: main('Tap To Pay', 'card', 'Contactless tap payments', notYet),
  vodaLipa: more('Voda Lipa', 'phone-portrait', 'Vodacom M-Pesa Tanzania', requiresInternet),
  airtelLipa: more('Airtel Lipa', 'phone-portrait', 'Airtel Money Tanzania', requiresInternet),
  tigoLipa: more('Tigo Lipa', 'phone-portrait', 'Tigo Pesa Tanzania', requiresInternet),
  halotel: more('Halotel', 'phone-portrait', 'Halotel Mobile Money', requiresInternet),
  selcomPay: more('Selcom pay', 'phone-portrait', 'Selcom Lipa Namba', requiresInternet),
  nmb: more('NMB', 'card', 'National Microfinance Bank'),
  crdb: more('CRDB', 'card', 'CRDB Bank Tanzania'),
  selcom: more('SELCOM', 'card', 'Selcom Payment Platform'),
  absa: more('ABSA', 'card', 'ABSA Bank Tanzania'),
  exim: more('EXIM', 'card', 'EXIM Bank Tanzania'),
  dtb: more('DTB', 'card', 'Diamond Trust Bank'),
  stanbic: more('Stanbic', 'card', 'Stanbic Bank Tanzania'),
  pesaPal: more('PesaPal', 'card', 'PesaPal Payment Gateway'),
  piki: more('Piki', 'location', 'Piki Delivery Service'),
  dukaDirect: more('Duka Direct', 'location', 'Duka Direct Delivery Service'),
  chatSoko: more('Chat Soko', 'chatbubble', 'Chat Soko Delivery Service'),
  airtelKenya: main('Airtel Kenya', 'phone-portrait', 'Airtel Money Kenya mobile payments', requiresInternet),
  mpesaKenya: main('M-Pesa Kenya', 'phone-portrait', 'M-Pesa Kenya mobile payments', requiresInternet),
}

export type PaymentMethodId = keyof typeof methods
export type PaymentPreferences = Record<PaymentMethodId, PaymentMethodPreference>

export const defaultPaymentPreferences = Object.fromEntries(
  Object.entries(methods).map(([id, method]) => [id, { id, ...method }]),
) as PaymentPreferences

export const paymentProviders = {
  lipaNamba: ['vodaLipa', 'airtelLipa', 'tigoLipa', 'halotel', 'selcomPay'],
  card: ['nmb', 'crdb', 'selcom', 'absa', 'exim', 'dtb', 'stanbic', 'pesaPal'],
  deliveryService: ['piki', 'dukaDirect', 'chatSoko'],
  kenyaMobileMoney: ['airtelKenya', 'mpesaKenya'],
} satisfies Record<string, PaymentMethodId[]>

/** As sales record them. */
export const providerNames = (group: keyof typeof paymentProviders): string[] =>
  paymentProviders[group].map((id) => methods[id].name)

const idsOfEarlierVersions = [
  'manualCardEntry',
  'cardOnFile',
  'cashAppPay',
  'sendPaymentLink',
  'houseAccount',
]

/** Every method of this version, with the stored choice where there is one. Readers rely on finding each. */
export function migratePreferences(stored: unknown): PaymentPreferences {
  if (!stored || typeof stored !== 'object') return defaultPaymentPreferences
  const preferences = stored as Record<string, Partial<PaymentMethodPreference> | null | undefined>
  const entries = Object.entries(defaultPaymentPreferences).map(([id, method]) => {
    const own = preferences[id]
    return [id, own && typeof own === 'object' && 'enabled' in own ? { ...method, ...own } : method]
  })
  console.log('Migrated payment preferences, removed:', idsOfEarlierVersions)
  return Object.fromEntries(entries)
}
