import { useState } from 'react'

import { IconButton } from '@/components/ui/IconButton'
import { useBackdateTransaction } from '@/hooks/queries/useTransactionWrites'
import { useIsShown } from '@/hooks/useIsShown'
import { backendNow } from '@/services/platform/backend-clock'
import { showAlert } from '@/services/platform/device/alert'
import type { TransactionRecord } from '@/types/transaction'

import { BackdateConfirmationModal } from './BackdateConfirmationModal'
import { BackdateDatePickerModal } from './BackdateDatePickerModal'
import { longDate } from './moments'

interface BackdateButtonProps {
  payment: TransactionRecord
  /** How far back the sale may go. */
  earliestAt: (now: Date) => Date
  onDone?: () => void
}

/** Moves a sale to another date. Asks first: the reports of its own day then lack money that is in the drawer. */
export function BackdateButton({ payment, earliestAt, onDone }: BackdateButtonProps) {
  const backdate = useBackdateTransaction()
  const isShown = useIsShown()
  const [step, setStep] = useState<'asking' | { minDate: Date } | null>(null)
  const bounds = step === 'asking' ? null : step
  const close = () => setStep(null)

  async function handleDateUpdate(date: Date) {
    try {
      await backdate.mutateAsync({ id: payment.id, date })
    } catch {
      return showAlert('Update Failed', 'Failed to update transaction date. Please try again.')
    }
    close()
    showAlert(
      'Date Updated',
      `Transaction date has been updated to ${longDate(date)}. This change will be reflected in your reports and transaction history.`,
    )
    if (isShown()) onDone?.()
  }

  return (
    <>
      <IconButton
        icon="ellipsis-horizontal"
        label="Backdate transaction"
        disabled={backdate.isPending}
        onPress={() => setStep('asking')}
      />
      <BackdateConfirmationModal
        visible={step === 'asking'}
        paymentReference={payment.reference}
        onClose={close}
        onConfirm={() => setStep({ minDate: earliestAt(backendNow()) })}
      />
      <BackdateDatePickerModal
        {...bounds}
        visible={bounds !== null}
        initialDate={new Date(payment.created_at)}
        onClose={close}
        onConfirm={handleDateUpdate}
      />
    </>
  )
}
