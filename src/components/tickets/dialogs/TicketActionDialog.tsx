import type { ComponentProps, ReactNode } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { Column, Row } from '@/components/ui/layout'

interface TicketActionDialogProps {
  title: string
  /** While it is set, only the action's outcome ends the dialog. */
  isBusy: boolean
  /** Back leaves it even then, and the action goes on. */
  backAlwaysCloses?: boolean
  onClose: () => void
  cancelLabel?: string
  action: ComponentProps<typeof Button>
  /** Above the buttons: what the action is about to do. */
  banner?: ReactNode
  /** False for content that fills its room, such as a list. */
  fitsContent?: boolean
  children: ReactNode
}

/** The frame of merging, splitting and voiding. */
export function TicketActionDialog({
  title,
  isBusy,
  backAlwaysCloses,
  onClose,
  cancelLabel = 'Cancel',
  action,
  banner,
  fitsContent = true,
  children,
}: TicketActionDialogProps) {
  return (
    <CenteredModalSheet
      visible
      size="compact"
      fitsContent={fitsContent}
      title={title}
      subtitle="TICKET ACTION"
      closeLabel={`Close ${title.toLowerCase()} dialog`}
      closeDisabled={isBusy}
      onClose={() => {
        if (!isBusy || backAlwaysCloses) onClose()
      }}
      footer={
        <Column gap="sm">
          {banner}
          <Row>
            <Button fill variant="secondary" label={cancelLabel} disabled={isBusy} onPress={onClose} />
            <Button fill loading={isBusy} {...action} />
          </Row>
        </Column>
      }
    >
      {children}
    </CenteredModalSheet>
  )
}
