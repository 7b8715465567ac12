import { useState } from 'react'

import { AboveKeyboard } from '@/components/ui/AboveKeyboard'
import { Button } from '@/components/ui/Button'
import { PressField } from '@/components/ui/form/Field'
import { TextField } from '@/components/ui/form/TextField'
import { Label } from '@/components/ui/Label'
import { Notice } from '@/components/ui/Notice'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { useIsOnline } from '@/hooks/useIsOnline'
import { handleBack } from '@/services/domain/app-functions'
import { recordMorePaymentOption } from '@/services/domain/payments/record-sale'
import { showAlert } from '@/services/platform/device/alert'

import { TRACKING_ONLY } from '@/components/payments/FinalizePaymentModal'
import { findNetworkId, NetworkSelectionModal } from '@/components/payments/NetworkSelectionModal'
import { paymentRoute, type PaymentRouteProps } from '@/components/payments/paymentRoute'
import { TenderStatus } from './parts/TenderStatus'
import { usePayingCustomer } from '@/components/payments/usePayingCustomer'
import { useRecordAtOnce } from '@/components/payments/useRecordAtOnce'

/** Records a payment whose money does not pass through the register. */
export const FinalizePaymentScreen = paymentRoute(FinalizePayment)

function FinalizePayment({ sale, paymentType = 'Other Payment Types', selectedNetwork }: PaymentRouteProps) {
  const formatMoney = useCurrencyFormatter()
  const isOnline = useIsOnline()
  const { name: customerName, phone: customerPhone } = usePayingCustomer(sale.customerId)
  const [network, setNetwork] = useState(selectedNetwork ?? '')
  const [isChoosingNetwork, setChoosingNetwork] = useState(false)
  const [note, setNote] = useState('')
  const { pay, isBusy } = useRecordAtOnce(sale)
  const needsNetwork = paymentType === 'Lipa Namba / Till Number'

  function handleRecordPayment() {
    if (needsNetwork && !network)
      return showAlert('Network Required', 'Please select a network provider to continue.')
    const byHand = { paymentType, selectedNetwork: network || null, note: note.trim(), isOnline }
    pay({
      byHand: { paymentType, paymentMethod: network || paymentType },
      record: (details) => recordMorePaymentOption({ ...details, ...byHand }),
      onRecorded: ({ handOver }) =>
        handOver({ paymentType, paymentMethod: network || paymentType, customerName, customerPhone }),
      onFailed: () => showAlert('Payment Error', 'Failed to record payment. Please try again.'),
    })
  }

  if (isBusy) return <TenderStatus tendered={sale.amount} />
  return (
    <AboveKeyboard>
      <Screen title={`${formatMoney(sale.amount)} ${paymentType}`} onBack={handleBack}>
        <Page>
          <Notice tone="warning" text={TRACKING_ONLY} />
          {needsNetwork && (
            <PressField
              label="Select Network"
              placeholder="Choose network provider"
              text={network}
              onPress={() => setChoosingNetwork(true)}
            />
          )}
          <TextField multiline placeholder="Optional Note" value={note} onChangeText={setNote} />
          <Button label="Record Payment" onPress={handleRecordPayment} />
          <Label kind="caption" tone="muted" center>
            Record miscellaneous forms of payment.
          </Label>
        </Page>
        {isChoosingNetwork && (
          <NetworkSelectionModal
            visible
            selectedNetworkId={findNetworkId(network)}
            onSelectNetwork={({ name }) => setNetwork(name)}
            onClose={() => setChoosingNetwork(false)}
          />
        )}
      </Screen>
    </AboveKeyboard>
  )
}
