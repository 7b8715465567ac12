import type { GlyphName } from '@/components/ui/glyph'
import { canPerformPosAction } from '@/services/domain/pos-policy/actions'
import {
  defaultPaymentPreferences,
  type PaymentMethodId,
  type PaymentPreferences,
  paymentProviders,
} from '@/constants/payment-methods'
import type { LocationPosPolicy, PosPolicyAction, PosRuntimeDecision } from '@/types/pos-policy'

import type { PickerView } from './picker/views'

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

const { lipaNamba, card, deliveryService, kenyaMobileMoney } = paymentProviders

/** They ask the customer's phone for the money. */
export const TANZANIA_PUSH_PROVIDERS = ['Airtel Money', 'M-Pesa', 'Mixx by Yas', 'Halotel']

export interface PaymentRow {
  title: string
  subtitle?: string
  icon: GlyphName
  isEnabled: boolean
  isComingSoon?: boolean
  /** Set while offline, when the row leads nowhere. */
  hasNoChevron?: boolean
  /** The view that the row opens. Without one, the row's title is recorded as the payment type. */
  opens?: PickerView
}

interface Offer {
  /** Of the business. */
  countryId: string | null | undefined
  preferences: PaymentPreferences
  allowed: ReturnType<typeof allowedPayments>
  isOnline: boolean
  /** This build has the settings of the Kenyan gateway. */
  hasKenyanGateway?: boolean
}

/** What a sale can be paid with besides cash. */
export function paymentRows(offer: Offer): PaymentRow[] {
  const { countryId, preferences, allowed, isOnline, hasKenyanGateway = false } = offer
  const isOffered = (id: PaymentMethodId) => preferences[id].enabled
  const isKenya = countryId === 'KE'
  const kenyan = kenyaMobileMoney.filter(isOffered).map((id) => (id === 'airtelKenya' ? 'airtel' : 'mpesa'))

  const listRow = (
    title: string,
    icon: GlyphName,
    isEnabled: boolean,
    paymentCategory: string,
    ids: PaymentMethodId[],
  ): PaymentRow | false => {
    const providers = ids.filter(isOffered).map((id) => defaultPaymentPreferences[id].name)
    return (
      providers.length > 0 && {
        title,
        icon,
        isEnabled,
        opens: { name: 'provider', paymentCategory, providers },
      }
    )
  }

  const rows: (PaymentRow | false)[] = [
    !isKenya && listRow('Lipa Namba', 'keypad-outline', allowed.card, 'Lipa Namba', lipaNamba),
    countryId === 'TZ' && {
      title: 'Mobile Money',
      subtitle: isOnline
        ? 'Airtel Money, M-Pesa, Mixx by Yas, and Halotel'
        : 'Unavailable offline. Use cash, Lipa Namba, card, delivery, or complimentary.',
      icon: 'phone-portrait-outline',
      isEnabled: allowed.cardOnline,
      hasNoChevron: !isOnline,
      opens: { name: 'provider', paymentCategory: 'Mobile Money', providers: TANZANIA_PUSH_PROVIDERS },
    },
    listRow('Card', 'card-outline', allowed.card, 'Card Payments', card),
    isKenya &&
      kenyan[0] !== undefined && {
        title: 'Mobile Money',
        subtitle: 'Airtel Kenya and M-Pesa Kenya',
        icon: 'phone-portrait-outline',
        isEnabled: hasKenyanGateway && allowed.cardOnline,
        isComingSoon: !hasKenyanGateway,
        opens: { name: 'mobileMoney', provider: kenyan[0], providers: kenyan },
      },
    !isKenya && listRow('Delivery', 'bicycle-outline', true, 'Delivery Service', deliveryService),
    isOffered('complimentary') && { title: 'Complimentary', icon: 'heart-outline', isEnabled: true },
    isOffered('creditSale') && {
      title: 'Credit Sale',
      subtitle: 'Pay later or partial payments',
      icon: 'time-outline',
      isEnabled: false,
      isComingSoon: true,
    },
    { title: 'More', icon: 'ellipsis-horizontal', isEnabled: true, opens: { name: 'more' } },
  ]
  return rows.filter((row) => row !== false)
}
