/*
 * Tells the operator that a custom unit clashes with an existing one; the button and going back
 * both just close it.
 */
import { DialogButton, DialogCard } from '@/components/ui/DialogCard'
import { Row } from '@/components/ui/layout'

interface DuplicateUnitErrorModalProps {
  /**
   * Holds the abbreviation instead when only that is taken.
   */
  duplicateUnitName: string
  onClose: () => void
}

export function DuplicateUnitErrorModal({ duplicateUnitName, onClose }: DuplicateUnitErrorModalProps) {
  return (
    <DialogCard
      visible
      title="Can't Create Custom Unit"
      description={`Unit ${duplicateUnitName} already exists.`}
      onBack={onClose}
    >
      <Row>
        <DialogButton text="Confirm" look="primary" onPress={onClose} />
      </Row>
    </DialogCard>
  )
}
