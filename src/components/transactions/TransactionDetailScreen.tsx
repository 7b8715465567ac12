import { useLocalSearchParams } from 'expo-router'
import { useEffect, useState } from 'react'

import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { IconButton } from '@/components/ui/IconButton'
import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'
import { LoadFailed, Waiting } from '@/components/ui/list/QueryView'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { useTransaction } from '@/hooks/queries/useTransactions'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { handleBack } from '@/services/domain/app-functions'
import { shortReferenceOf } from '@/services/domain/transactions/reprints'
import { showAlert } from '@/services/platform/device/alert'
import { useTransactionStore } from '@/store/useTransactionStore'
import type { TransactionRecord } from '@/types/transaction'

import { Fact, Facts, MoneyFact, ServedBy } from './details/facts'
import { statusToneOf } from './details/payment-status'
import { reprintAs } from './details/reprint-flows'
import { SaleBody } from './details/SaleBody'
import { screenWording } from './details/wordings'

const header = { title: 'Transaction Details', onBack: handleBack }

function Details({ payment }: { payment: TransactionRecord }) {
  const formatMoney = useCurrencyFormatter()
  const [isPrinting, setPrinting] = useState(false)
  useEffect(() => useTransactionStore.getState().setSelectedTransaction(payment), [payment])

  async function reprint(format: 'thermal' | 'pdf') {
    setPrinting(true)
    await reprintAs(format, payment, formatMoney)
    setPrinting(false)
  }

  const choosePrint = () =>
    showAlert('Print Receipt', 'Choose printing method', [
      { text: 'Cancel', style: 'cancel' },
      { text: 'Thermal Printer', onPress: () => void reprint('thermal') },
      { text: 'PDF', onPress: () => void reprint('pdf') },
    ])

  const action = { fill: true, compact: true, disabled: isPrinting }
  return (
    <Screen
      {...header}
      actions={<IconButton icon="print-outline" label="Print" disabled={isPrinting} onPress={choosePrint} />}
    >
      <Page>
        <Facts title="Transaction Information">
          <Fact label="Reference ID" value={shortReferenceOf(payment)} />
          <Fact label="Date & Time" value={new Date(payment.created_at).toLocaleString()} />
          <Row between>
            <Label tone="muted">Status</Label>
            <StatusBadge label={payment.payment_status || 'Unknown'} tone={statusToneOf(payment)} />
          </Row>
          <ServedBy payment={payment} />
        </Facts>
        <SaleBody payment={payment} wording={screenWording}>
          <Fact label="Payment Method" value={payment.payment_method || 'Cash'} />
          {payment.payment_method === 'cash' && Number(payment.change_given) > 0 && (
            <>
              <MoneyFact label="Amount Tendered" amount={payment.amount_paid} />
              <MoneyFact label="Change Given" amount={payment.change_given} />
            </>
          )}
        </SaleBody>
        <Row>
          <Button
            {...action}
            variant="secondary"
            icon="document-outline"
            label="Export PDF"
            onPress={() => reprint('pdf')}
          />
          <Button {...action} icon="print-outline" label="Print Receipt" onPress={() => reprint('thermal')} />
        </Row>
      </Page>
    </Screen>
  )
}

export function TransactionDetailScreen() {
  const { transactionId } = useLocalSearchParams<{ transactionId?: string }>()
  const { data: payment, isPending, error, refetch } = useTransaction(transactionId)
  if (payment) return <Details payment={payment} />
  return (
    <Screen {...header}>
      {error ? (
        <LoadFailed title="This transaction could not be loaded." error={error} onRetry={refetch} />
      ) : isPending ? (
        <Waiting />
      ) : (
        <EmptyState
          title="Transaction not found"
          subtitle="This transaction could not be loaded."
          actionIcon="arrow-back"
          actionLabel="Go Back"
          onAction={handleBack}
        />
      )}
    </Screen>
  )
}
