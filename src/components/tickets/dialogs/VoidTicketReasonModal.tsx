/*
 * Asks for one of the listed void reasons, plus a note when the reason is "other", and hands both
 * to onConfirm as a single choice. The picked code and the typed text live here, while the
 * button's state and the note are derived from them on each render. Closing after success is left
 * to onConfirm, so a failure finds the dialog as it was left.
 */
import { useState } from 'react'

import { CheckRow } from '@/components/ui/form/CheckRow'
import { TextField } from '@/components/ui/form/TextField'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { usePress } from '@/components/ui/usePress'

import { TicketActionDialog } from './TicketActionDialog'
import { TicketNameCard } from './TicketNameCard'
import { TICKET_VOID_REASONS, type VoidChoice, type VoidReasonCode } from './void-reasons'

/**
 * Shown in the field's counter as well as enforced by it. The counter takes the text as typed, so
 * " Spilt " counts 7 although 5 characters are handed over.
 */
const NOTE_LIMIT = 500

interface VoidTicketReasonModalProps {
  ticketName: string
  onClose: () => void
  /** Voids, tells of a failure, and closes the dialog on success. */
  onConfirm: (choice: VoidChoice) => Promise<unknown>
}

/** Asks why a ticket is voided. Mounted only while it is open. */
export function VoidTicketReasonModal({ ticketName, onClose, onConfirm }: VoidTicketReasonModalProps) {
  // Null until a reason is picked, which keeps the button disabled with "Choose a reason first."
  const [code, setCode] = useState<VoidReasonCode | null>(null)
  const [text, setText] = useState('')
  const needsNote = code === 'other'
  // Text typed under "other" stays in state when another reason is picked, but is not sent with
  // it. Spaces alone trim to an empty note, which disables the button just as no note does.
  const note = needsNote ? text.trim() : undefined
  // Catching the rejection here ends it in the log, and the code and text stay set for another
  // try.
  const { press: voidTicket, isBusy } = usePress(
    () => code && onConfirm({ code, note }).catch((error) => console.error('Failed to void ticket:', error)),
  )

  return (
    <TicketActionDialog
      title="Void ticket"
      backAlwaysCloses
      isBusy={isBusy}
      onClose={onClose}
      cancelLabel="Keep ticket"
      action={{
        label: 'Void ticket',
        variant: 'danger',
        icon: 'close-circle-outline',
        disabled: code ? needsNote && !note && 'Add details first.' : 'Choose a reason first.',
        onPress: voidTicket,
      }}
    >
      <Page>
        <TicketNameCard caption="TICKET" name={ticketName} />
        <Section
          rows
          title="Why are you voiding this ticket?"
          description="A reason is required and will be saved with the ticket."
        >
          {TICKET_VOID_REASONS.map((reason) => (
            <CheckRow
              key={reason.code}
              role="radio"
              title={reason.label}
              isChecked={reason.code === code}
              isSelected={reason.code === code}
              disabled={isBusy}
              onPress={() => setCode(reason.code)}
            />
          ))}
        </Section>
        {needsNote && (
          <Section title="Add details" action={<StatusBadge label="REQUIRED" tone="warning" />}>
            {/* The page scrolls to the field that takes the focus. */}
            <TextField
              autoFocus
              multiline
              numberOfLines={3}
              maxLength={NOTE_LIMIT}
              editable={!isBusy}
              accessibilityLabel="Add details"
              placeholder="Describe why this ticket is being voided"
              hint={`${text.length}/${NOTE_LIMIT}`}
              value={text}
              onChangeText={setText}
            />
          </Section>
        )}
      </Page>
    </TicketActionDialog>
  )
}
