/*
 * Assigns a ticket to a chosen team member, or takes it from its holder after a question. Both
 * ways write through a mutation and end in finish, which tells the success, informs the caller and
 * closes. The member and the note are local state and reach the records only when a button is
 * pressed.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { confirm } from '@/components/ui/confirm'
import { TextField } from '@/components/ui/form/TextField'
import { Row } from '@/components/ui/layout'
import { Page } from '@/components/ui/screen/Screen'
import { useAssignTicket, useUnassignTicket } from '@/hooks/queries/useTicketWrites'
import { showAlert } from '@/services/platform/device/alert'
import { useCurrentTeamMember } from '@/store/useTeamStore'

import { AssigneeList } from './AssigneeList'
import { TicketNameCard } from './TicketNameCard'

interface TicketAssignmentModalProps {
  ticketId: string
  ticketName: string
  currentAssignedTo?: string | null
  /** Before `onClose`. */
  onAssignmentComplete: () => void
  onClose: () => void
}

/** Hands a ticket to a member, or to nobody. Mounted only while it is open; starts afresh when its holder changes. */
export const TicketAssignmentModal = (props: TicketAssignmentModalProps) => (
  <Assignment key={props.currentAssignedTo} {...props} />
)

function Assignment({
  ticketId,
  ticketName,
  currentAssignedTo,
  onAssignmentComplete,
  onClose,
}: TicketAssignmentModalProps) {
  // Undefined when nobody is clocked in. Assigning then refuses, while unassigning goes ahead
  // without a name for who did it.
  const assignedBy = useCurrentTeamMember()?.id
  const assignment = useAssignTicket()
  const unassignment = useUnassignTicket()
  // Starts at the present holder, so that the list shows who has the ticket. No holder gives null,
  // which disables the assign button until a member is picked.
  const [assignedTo, setAssignedTo] = useState(currentAssignedTo || null)
  const [note, setNote] = useState('')

  function finish(message: string) {
    showAlert('Success', message)
    onAssignmentComplete()
    onClose()
  }

  async function assign() {
    if (!assignedBy) return showAlert('Error', 'Unable to determine current team member.')
    // A failed write rejects here, so finish is not reached and the dialog stays open with its
    // member and note.
    await assignment.mutateAsync({ ticketId, assignedTo, assignedBy, notes: note.trim() || undefined })
    finish(`Ticket "${ticketName}" has been assigned successfully.`)
  }

  async function unassign() {
    const isSure = await confirm({
      title: 'Unassign Ticket',
      message: `Are you sure you want to unassign the ticket "${ticketName}"?`,
      confirmText: 'Unassign',
      isDestructive: true,
    })
    // Declining leaves the ticket as it is and the dialog open.
    if (!isSure) return
    await unassignment.mutateAsync({ ticketId, assignedBy })
    finish('Ticket has been unassigned.')
  }

  // Each button is disabled while the other's write is pending, so that an assignment and an
  // unassignment do not overlap. The assign button gives its reason as text when no member is
  // chosen, and Unassign appears only for a ticket that has a holder.
  const footer = (
    <Row>
      {currentAssignedTo ? (
        <Button fill variant="danger" label="Unassign" disabled={assignment.isPending} onPress={unassign} />
      ) : null}
      <Button
        fill
        label={currentAssignedTo ? 'Reassign' : 'Assign'}
        disabled={unassignment.isPending || (!assignedTo && 'Select a team member first.')}
        onPress={assign}
      />
    </Row>
  )

  return (
    <CenteredModalSheet
      visible
      fitsContent
      size="compact"
      title="Assign Ticket"
      footer={footer}
      onClose={onClose}
    >
      <Page>
        <TicketNameCard caption="Ticket" name={ticketName} />
        <AssigneeList selectedId={assignedTo} onSelect={setAssignedTo} />
        <TextField
          multiline
          numberOfLines={3}
          label="Assignment Notes (Optional)"
          placeholder="Add a note about this assignment..."
          value={note}
          onChangeText={setNote}
        />
      </Page>
    </CenteredModalSheet>
  )
}
