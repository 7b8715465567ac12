import { router } from 'expo-router'
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { PressField } from '@/components/ui/form/Field'
import { TextField } from '@/components/ui/form/TextField'
import { Notice } from '@/components/ui/Notice'
import { RotatingLoader } from '@/components/ui/RotatingLoader'
import { Page } from '@/components/ui/screen/Screen'
import { usePalette } from '@/hooks/theme/usePalette'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type { WaitingSheet } from '@/services/app/checkout/phone-requests/paid-request'
import { showAlert } from '@/services/platform/device/alert'
import { useUserProfile } from '@/store/useAppStore'
import type { PaymentContext } from '@/types/cart'
import { toWholeUnits } from '@/utils/money'

import { AskAgain } from './AskAgain'
import { useSnippePhone } from './finalize/useSnippePhone'
import { navigateToManualPaymentSuccess, openPaymentSuccess } from './hand-over'
import { findNetworkId, NetworkSelectionModal } from './NetworkSelectionModal'
import { paymentTrace } from './payment-flow'
import { TANZANIA_PUSH_PROVIDERS } from './payment-rows'
import { PaymentSheet, type PaymentSheetProps } from './PaymentSheet'
import { saleOf } from './sale-of'
import { usePayingCustomer } from './usePayingCustomer'
import { usePaymentSheet } from './usePaymentSheet'
import { usePayOnce } from './usePayOnce'

export const TRACKING_ONLY =
  'Amount entered is for tracking purposes only.\nYou will not receive a deposit for this transaction.'

interface FinalizePaymentModalProps extends PaymentContext, PaymentSheetProps {
  /** Called with the payment, instead of opening the payment-success screen. */
  onRecorded?: WaitingSheet['handOver']
}

/** The last step of a payment whose money does not pass through the register. */
export function FinalizePaymentModal({
  paymentType = 'Other Payment Types',
  ...props
}: FinalizePaymentModalProps) {
  const formatMoney = useCurrencyFormatter()
  return (
    <PaymentSheet {...props} title={`${formatMoney(props.amount ?? 0)} ${paymentType}`} size="compact">
      <FinalizeForm {...props} paymentType={paymentType} />
    </PaymentSheet>
  )
}

function FinalizeForm(props: FinalizePaymentModalProps & { paymentType: string }) {
  const { paymentType, paymentCategory, selectedNetwork = '', onClose, onRecorded } = props
  usePaymentSheet({
    name: 'FinalizePaymentModal',
    onClose,
    opened: ['open_finalize_modal', { paymentType }],
    closed: 'close_finalize_modal',
  })
  const { onPrimary } = usePalette()
  const formatMoney = useCurrencyFormatter()
  const customer = usePayingCustomer(props.customerId)
  const [network, setNetwork] = useState(selectedNetwork)
  const [isChoosingNetwork, setChoosingNetwork] = useState(false)
  const [typedPhone, setTypedPhone] = useState<string>()
  const [note, setNote] = useState('')
  const { isBusy, payOnce, allowAgain } = usePayOnce()
  const { askPhone, askedAt } = useSnippePhone(
    onRecorded ?? ((_payment, params) => openPaymentSuccess(router, params)),
  )

  const phone = typedPhone ?? customer.phone
  const needsNetwork = paymentType === 'Lipa Namba / Till Number'
  const asksPhone =
    useUserProfile()?.country_id === 'TZ' &&
    (paymentCategory === 'Mobile Money' || TANZANIA_PUSH_PROVIDERS.includes(paymentType))

  async function pay(asksAgain = false) {
    const sale = {
      ...saleOf(props),
      paymentType,
      paymentMethod: network || paymentType,
      customerName: customer.name,
      note: note.trim() || undefined,
    }
    if (!asksPhone)
      navigateToManualPaymentSuccess({ router, ...sale, customerPhone: customer.phone, onRecorded })
    else if (!(await askPhone({ ...sale, paymentCategory, phone, customerEmail: customer.email }, asksAgain)))
      allowAgain()
  }

  function handleRecordPayment() {
    paymentTrace('record_payment_clicked', { paymentType, selectedNetwork: network || undefined })
    if (needsNetwork && !network)
      showAlert('Network Required', 'Please select a network provider to continue.')
    else payOnce(() => pay())
  }

  return (
    <Page>
      {asksPhone ? (
        <Notice
          text={`The customer's phone is asked for ${formatMoney(toWholeUnits(props.amount ?? 0))}.\nThe payment is recorded once it is confirmed there.`}
        />
      ) : (
        <Notice tone="warning" text={TRACKING_ONLY} />
      )}
      {needsNetwork && (
        <PressField
          label="Network Provider"
          placeholder="Select network"
          text={network}
          onPress={() => setChoosingNetwork(true)}
        />
      )}
      {asksPhone && (
        <TextField
          label="Mobile Number"
          placeholder="07XXXXXXXX"
          keyboardType="phone-pad"
          editable={!isBusy}
          value={phone}
          onChangeText={setTypedPhone}
        />
      )}
      <TextField
        label="Note (Optional)"
        placeholder="Add a note to this transaction"
        editable={!isBusy}
        value={note}
        onChangeText={setNote}
      />
      <Button
        label={isBusy ? 'Waiting for confirmation...' : 'Record Payment'}
        icon={isBusy ? <RotatingLoader size={22} color={onPrimary} /> : undefined}
        disabled={isBusy}
        onPress={handleRecordPayment}
      />
      {isBusy && <AskAgain askedAt={askedAt} onAsk={() => void pay(true)} />}
      {isChoosingNetwork && (
        <NetworkSelectionModal
          visible
          selectedNetworkId={findNetworkId(network)}
          onSelectNetwork={({ name }) => setNetwork(name)}
          onClose={() => setChoosingNetwork(false)}
        />
      )}
    </Page>
  )
}
