import { Button } from '@/components/ui/Button'
import { DialogCard } from '@/components/ui/DialogCard'
import { Column } from '@/components/ui/layout'

interface PrintOptionsModalProps {
  onPrintBill: () => unknown
  onPrintTicket: () => unknown
  onClose: () => void
}

/** Asks how a batch of tickets is printed. The caller closes it when the printing has ended. */
export const PrintOptionsModal = ({ onPrintBill, onPrintTicket, onClose }: PrintOptionsModalProps) => (
  <DialogCard visible title="Print Options" onBack={onClose}>
    <Column gap="sm">
      <Button icon="receipt-outline" label="Print Bill" onPress={onPrintBill} />
      <Button icon="print-outline" label="Print Ticket" onPress={onPrintTicket} />
      <Button variant="secondary" label="Cancel" onPress={onClose} />
    </Column>
  </DialogCard>
)
