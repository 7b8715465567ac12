import { subHours } from 'date-fns/subHours'
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { Row } from '@/components/ui/layout'
import { Waiting } from '@/components/ui/list/QueryView'
import { Page } from '@/components/ui/screen/Screen'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { saleKeyOf } from '@/services/domain/transactions/history'
import type { TransactionRecord } from '@/types/transaction'

import { BackdateButton } from './backdate/BackdateButton'
import { useServer } from './details/facts'
import { NoSale } from './details/NoSale'
import { findMoneyBadge, isNoSale, isWaiting } from './details/payment-status'
import { PaymentMethods, receiptNumberOf } from './details/PaymentMethods'
import { PrintedDialog } from './details/PrintedDialog'
import { handleReprintReceipt } from './details/reprint-flows'
import { SaleBody } from './details/SaleBody'
import { panelWording } from './details/wordings'

const twoYearsBefore = (now: Date) => subHours(now, 730 * 24)

function Details({ payment, onClose }: { payment: TransactionRecord; onClose?: () => void }) {
  const formatMoney = useCurrencyFormatter()
  const server = useServer(payment)
  const [isPrinted, setPrinted] = useState(false)
  const moneyBadge = findMoneyBadge(payment)
  const isSale = !isNoSale(payment)
  return (
    <>
      <ScreenHeader
        title={`${formatMoney(payment.amount)} ${isSale ? 'Sale' : 'Payment'}`}
        onClose={onClose}
        actions={<BackdateButton payment={payment} earliestAt={twoYearsBefore} />}
      />
      <Page>
        {(moneyBadge || isWaiting(payment)) && (
          <Row wrap gap="sm">
            {moneyBadge && <StatusBadge {...moneyBadge} />}
            {isWaiting(payment) && <StatusBadge label="Pending Sync" tone="warning" icon="cloud-offline" />}
          </Row>
        )}
        {isSale ? (
          <Button
            icon="print-outline"
            label="Print Thermal"
            onPress={async () => setPrinted(await handleReprintReceipt(payment))}
          />
        ) : (
          <NoSale payment={payment} />
        )}
        <PaymentMethods payment={payment} />
        <Section rows>
          {isSale && <SettingRow icon="receipt-outline" title={receiptNumberOf(payment.reference)} />}
          <SettingRow icon="person-outline" title={`Served by ${server.name}`} subtitle={server.role} />
        </Section>
        {(isSale || payment.items.length > 0) && <SaleBody payment={payment} wording={panelWording} />}
      </Page>
      <PrintedDialog
        visible={isPrinted}
        description="Receipt has been reprinted successfully to your thermal printer!"
        onClose={() => setPrinted(false)}
      />
    </>
  )
}

interface TransactionDetailsPanelProps {
  payment: TransactionRecord | null
  loading?: boolean
  /** Beside the list, or over it. */
  displayMode?: 'panel' | 'modal'
  onClose?: () => void
}

export function TransactionDetailsPanel({
  payment,
  loading,
  displayMode = 'panel',
  onClose,
}: TransactionDetailsPanelProps) {
  const isModal = displayMode === 'modal'
  if (!payment)
    return !isModal && <EmptyState iconName="receipt-outline" title="Select a transaction to view details" />
  if (loading) return <Waiting />
  // A dialog that was opened for one sale must never act on the next.
  return <Details key={saleKeyOf(payment)} payment={payment} onClose={isModal ? onClose : undefined} />
}
