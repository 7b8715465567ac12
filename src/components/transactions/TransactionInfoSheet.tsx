import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { EmptyState } from '@/components/ui/EmptyState'
import { Page } from '@/components/ui/screen/Screen'
import type { TransactionRecord } from '@/types/transaction'

import { BackdateButton } from './backdate/BackdateButton'
import { PaymentInfo } from './details/PaymentInfo'
import { PrintedDialog } from './details/PrintedDialog'
import { handlePrintReceipt, handleReprintPDF } from './details/reprint-flows'
import { SaleBody } from './details/SaleBody'
import { sheetWording } from './details/wordings'

const startOfYearBeforeLast = (now: Date) => new Date(now.getFullYear() - 2, 0, 1)

interface TransactionInfoSheetProps {
  payment?: TransactionRecord | null
  /** Also called once the sale is backdated. */
  customClose: () => void
}

/** Open for as long as it is mounted. */
export function TransactionInfoSheet({ payment, customClose }: TransactionInfoSheetProps) {
  const [isPrinted, setPrinted] = useState(false)
  const action = { fill: true, compact: true, variant: 'secondary' } as const
  return (
    <CenteredModalSheet
      visible
      title="Payment Info"
      onClose={customClose}
      headerRightComponent={
        payment && (
          <BackdateButton
            key={payment.id}
            payment={payment}
            earliestAt={startOfYearBeforeLast}
            onDone={customClose}
          />
        )
      }
    >
      {payment ? (
        <Page>
          <PaymentInfo
            payment={payment}
            actions={
              <>
                <Button {...action} label="Send receipt" onPress={() => handleReprintPDF(payment)} />
                <Button
                  {...action}
                  label="Print receipt"
                  onPress={async () => setPrinted(await handlePrintReceipt(payment))}
                />
              </>
            }
          />
          <SaleBody payment={payment} wording={sheetWording} />
        </Page>
      ) : (
        <EmptyState iconName="alert-circle-outline" title="Payment information not available" />
      )}
      <PrintedDialog
        visible={isPrinted}
        description="Receipt has been printed successfully to your thermal printer!"
        onClose={() => setPrinted(false)}
      />
    </CenteredModalSheet>
  )
}
