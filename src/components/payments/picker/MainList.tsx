import { useSyncExternalStore } from 'react'
import { ScrollView } from 'react-native'

import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { Notice } from '@/components/ui/Notice'
import { useIsOnline } from '@/hooks/useIsOnline'
import { describeAsked, listOpenRequests } from '@/services/app/checkout/phone-requests/sale-id'
import { showToast } from '@/services/domain/app-functions'
import { isKenyanGatewayConfigured } from '@/services/domain/payments/kenya/gateway-service'
import { useUserProfile } from '@/store/useAppStore'
import { usePaymentPreferencesStore } from '@/store/usePaymentPreferencesStore'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import type { CartLine } from '@/types/cart'

import { AmountDue } from '../AmountDue'
import { CashRow } from '../CashRow'
import { OfflineBanner } from '../OfflineBanner'
import { allowedPayments, type PaymentRow, paymentRows } from '../payment-rows'
import { PaymentMethodRow } from '../PaymentMethodRow'

interface MainListProps {
  lines: CartLine[]
  amount: number
  onCash: () => void
  onRow: (row: PaymentRow) => void
}

function everySecond(look: () => void) {
  const timer = setInterval(look, 1000)
  return () => clearInterval(timer)
}

export function MainList({ lines, amount, onCash, onRow }: MainListProps) {
  // The customer may refuse meanwhile. The cashier then need not wait for the phone.
  const asked = useSyncExternalStore(everySecond, () => describeAsked(listOpenRequests(lines)))
  const isOnline = useIsOnline()
  const countryId = useUserProfile()?.country_id
  const preferences = usePaymentPreferencesStore((state) => state.preferences)
  const policyNow = usePosRuntimePolicyStore()
  const allowed = allowedPayments(policyNow)
  const isSplit = useSplitPaymentStore((split) => split.isActive)
  const paidParts = useSplitPaymentStore((split) => split.results.length)
  const parts = useSplitPaymentStore((split) => split.parts.length)
  const isLastPart = useSplitPaymentStore((split) => split.isLastPart())
  const hasKenyanGateway = isKenyanGatewayConfigured()
  const tellRefusal = () =>
    showToast(
      policyNow.terminalLocked
        ? 'This register is locked.'
        : 'This payment type is unavailable until the register is back online.',
    )

  return (
    <ScrollView keyboardShouldPersistTaps="handled">
      <Column gap="xs" padding="lg">
        <AmountDue amount={amount} size="amountFontSizeLarge" />
        {isSplit && (
          <Label kind="strong" center>
            {isLastPart ? 'Final part' : `Payment ${paidParts + 1} of ${parts}`}
          </Label>
        )}
        <Label tone="muted" center>
          Select Payment Type Below
        </Label>
        {asked !== '' && <Notice tone="warning" text={asked} />}
      </Column>
      {preferences.cash.enabled && <CashRow onPress={allowed.cash ? onCash : tellRefusal} />}
      {!isOnline && (
        <Column padding="md">
          <OfflineBanner
            message={
              policyNow.decision.mode === 'offline-restricted'
                ? 'Restricted offline mode: only approved offline payment methods are available.'
                : 'You are offline. Online payment methods are unavailable.'
            }
          />
        </Column>
      )}
      {paymentRows({ countryId, preferences, allowed, isOnline, hasKenyanGateway }).map((row) => (
        <PaymentMethodRow
          key={row.title}
          row={row}
          onPress={row.isEnabled ? () => onRow(row) : tellRefusal}
        />
      ))}
    </ScrollView>
  )
}
