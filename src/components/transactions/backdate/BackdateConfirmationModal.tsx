import { ConfirmationDialog } from '@/components/ui/ConfirmationDialog'

interface BackdateConfirmationModalProps {
  visible: boolean
  paymentReference?: string
  onClose: () => void
  onConfirm: () => void
}

export function BackdateConfirmationModal({
  paymentReference,
  onClose,
  ...dialog
}: BackdateConfirmationModalProps) {
  const named = paymentReference ? ` (${paymentReference})` : ''
  return (
    <ConfirmationDialog
      {...dialog}
      title="Backdate Transaction"
      description={`Are you sure you want to change the date of this transaction${named}? This will update when this transaction appears in your reports and transaction history.`}
      confirmText="Yes, Backdate"
      onCancel={onClose}
    />
  )
}
