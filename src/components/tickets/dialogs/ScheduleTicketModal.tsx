/*
 * Asks for an optional note and then puts the ticket off through the caller's onSchedule. The
 * dialog closes itself on success; on failure it logs, shows an alert and stays open with the
 * note, so that the operator can try again.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { TextField } from '@/components/ui/form/TextField'
import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { usePress } from '@/components/ui/usePress'
import { showAlert } from '@/services/platform/device/alert'

interface ScheduleTicketModalProps {
  ticketName: string
  /**
   * Must reject when scheduling fails: a promise that resolves closes the dialog as a success.
   */
  onSchedule: (note?: string) => Promise<unknown>
  onClose: () => void
}

/** Confirms that a ticket is put off for later. Mounted only while it is open. */
export function ScheduleTicketModal({ ticketName, onSchedule, onClose }: ScheduleTicketModalProps) {
  const [note, setNote] = useState('')
  // A note of spaces only trims to an empty string and is passed as undefined, so the caller sees
  // no note. The failure handler is the second argument of then and not a later catch, so an error
  // thrown by onClose is not told as a failed scheduling.
  const { press: schedule, isBusy } = usePress(() =>
    onSchedule(note.trim() || undefined).then(
      () => onClose(),
      (error) => {
        console.error('Error scheduling ticket:', error)
        showAlert('Error', 'Failed to schedule ticket. Please try again.')
      },
    ),
  )

  // Both buttons follow isBusy, so Cancel cannot be pressed while the write is under way.
  const footer = (
    <Row>
      <Button fill variant="secondary" label="Cancel" disabled={isBusy} onPress={onClose} />
      <Button fill icon="calendar-outline" label="Schedule" loading={isBusy} onPress={schedule} />
    </Row>
  )

  return (
    <CenteredModalSheet
      visible
      fitsContent
      size="compact"
      title="Schedule Ticket"
      footer={footer}
      onClose={onClose}
    >
      <Page>
        <Section rows>
          <SettingRow icon="calendar-outline" title={ticketName} />
        </Section>
        <Label tone="muted" center>
          This ticket will be moved to the scheduled section where it can be worked on later.
        </Label>
        <TextField
          multiline
          numberOfLines={4}
          label="Schedule Notes (Optional)"
          placeholder="Add a note about when to work on this ticket..."
          value={note}
          onChangeText={setNote}
        />
      </Page>
    </CenteredModalSheet>
  )
}
