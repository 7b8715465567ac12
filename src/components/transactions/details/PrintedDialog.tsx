import { ConfirmationDialog } from '@/components/ui/ConfirmationDialog'

interface PrintedDialogProps {
  visible: boolean
  description: string
  onClose: () => void
}

export const PrintedDialog = ({ onClose, ...dialog }: PrintedDialogProps) => (
  <ConfirmationDialog
    {...dialog}
    title="Receipt Printed"
    confirmText="OK"
    onConfirm={onClose}
    onCancel={onClose}
  />
)
