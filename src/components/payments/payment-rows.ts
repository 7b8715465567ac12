import type { GlyphName } from '@/components/ui/glyph'
import { canPerformPosAction } from '@/services/domain/pos-policy/actions'
import type { LocationPosPolicy, PosPolicyAction, PosRuntimeDecision } from '@/types/pos-policy'

interface PolicyNow {
  decision: PosRuntimeDecision
  policy: LocationPosPolicy
  terminalLocked: boolean
}

/** What this register may take right now. */
export function allowedPayments({ decision, policy, terminalLocked }: PolicyNow) {
  const may = (action: PosPolicyAction) =>
    !terminalLocked && canPerformPosAction(action, decision, policy, true)
  const cardOnline = may('sale.card.online')
  return { cash: may('sale.cash'), cardOnline, card: cardOnline || may('sale.card.offline') }
}

/** Providers by their payment preference, in the order in which they are listed. */
type Providers = Record<string, string>

const LIPA_NAMBA: Providers = {
  vodaLipa: 'Voda Lipa',
  airtelLipa: 'Airtel Lipa',
  tigoLipa: 'Tigo Lipa',
  halotel: 'Halotel',
  selcomPay: 'Selcom pay',
}
const CARDS: Providers = {
  nmb: 'NMB',
  crdb: 'CRDB',
  selcom: 'SELCOM',
  absa: 'ABSA',
  exim: 'EXIM',
  dtb: 'DTB',
  stanbic: 'Stanbic',
  pesaPal: 'PesaPal',
}
const DELIVERY: Providers = { piki: 'Piki', dukaDirect: 'Duka Direct', chatSoko: 'Chat Soko' }

/** They ask the customer's phone for the money. */
export const TANZANIA_PUSH_PROVIDERS = ['Airtel Money', 'M-Pesa', 'Mixx by Yas', 'Halotel']

export interface PaymentRow {
  title: string
  subtitle?: string
  icon: GlyphName
  isEnabled: boolean
  isComingSoon?: boolean
  /** The list in which the choice goes on. Without one, the row's title is what was paid with. */
  opens?: 'more' | { paymentCategory: string; providers: string[] }
}

interface Offer {
  /** Of the business. */
  countryId: string | null | undefined
  preferences: Readonly<Record<string, { enabled: boolean } | undefined>>
  allowed: ReturnType<typeof allowedPayments>
  isOnline: boolean
}

/** What a sale can be paid with besides cash. */
export function paymentRows({ countryId, preferences, allowed, isOnline }: Offer): PaymentRow[] {
  const isOffered = (id: string) => preferences[id]?.enabled === true
  const isKenya = countryId === 'KE'

  const providerRow = (
    row: Omit<PaymentRow, 'opens'>,
    paymentCategory: string,
    all: Providers,
  ): PaymentRow | false => {
    const providers = Object.keys(all)
      .filter(isOffered)
      .map((id) => all[id]!)
    return providers.length > 0 && { ...row, opens: { paymentCategory, providers } }
  }

  const rows: (PaymentRow | false)[] = [
    !isKenya &&
      providerRow(
        { title: 'Lipa Namba', icon: 'keypad-outline', isEnabled: allowed.card },
        'Lipa Namba',
        LIPA_NAMBA,
      ),
    countryId === 'TZ' && {
      title: 'Mobile Money',
      subtitle: isOnline
        ? 'Airtel Money, M-Pesa, Mixx by Yas, and Halotel'
        : 'Unavailable offline. Use cash, Lipa Namba, card, delivery, or complimentary.',
      icon: 'phone-portrait-outline',
      isEnabled: allowed.cardOnline,
      opens: { paymentCategory: 'Mobile Money', providers: TANZANIA_PUSH_PROVIDERS },
    },
    providerRow({ title: 'Card', icon: 'card-outline', isEnabled: allowed.card }, 'Card Payments', CARDS),
    isKenya &&
      (isOffered('airtelKenya') || isOffered('mpesaKenya')) && {
        title: 'Mobile Money',
        subtitle: 'Airtel Kenya and M-Pesa Kenya',
        icon: 'phone-portrait-outline',
        isEnabled: false,
        isComingSoon: true,
      },
    !isKenya &&
      providerRow(
        { title: 'Delivery', icon: 'bicycle-outline', isEnabled: true },
        'Delivery Service',
        DELIVERY,
      ),
    isOffered('complimentary') && { title: 'Complimentary', icon: 'heart-outline', isEnabled: true },
    isOffered('creditSale') && {
      title: 'Credit Sale',
      subtitle: 'Pay later or partial payments',
      icon: 'time-outline',
      isEnabled: false,
      isComingSoon: true,
    },
    { title: 'More', icon: 'ellipsis-horizontal', isEnabled: true, opens: 'more' },
  ]
  return rows.filter((row) => row !== false)
}
