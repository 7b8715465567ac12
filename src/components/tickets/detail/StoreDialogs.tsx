import { useScheduleTicket } from '@/hooks/queries/useTicketWrites'
import { showAlert } from '@/services/platform/device/alert'
import { useTicketStore } from '@/store/useTicketStore'
import type { Ticket } from '@/types/ticket'

import { orderNumberOf } from '../board/texts'
import { useViewer } from '../board/useViewer'
import { PrintOptionsModal } from '../dialogs/PrintOptionsModal'
import { ScheduleTicketModal } from '../dialogs/ScheduleTicketModal'
import { TicketAssignmentModal } from '../dialogs/TicketAssignmentModal'
import { handlePrintBills, handlePrintTickets } from '../printing/print-batch'

const nameOf = (ticket: Ticket) => ticket.ticket_name || orderNumberOf(ticket)

/** The dialogs that are opened through the ticket store. */
export function StoreDialogs() {
  const store = useTicketStore()
  const viewer = useViewer()
  const scheduling = useScheduleTicket()
  const toAssign = store.assignmentModalVisible && store.selectedTicketForAssignment
  const toSchedule = store.scheduleModalVisible && store.selectedTicketForScheduling
  const closeAssignment = () => store.setAssignmentModalVisible(false)

  async function schedule(ticket: Ticket) {
    await scheduling.mutateAsync(ticket.id)
    showAlert('Success', `Ticket "${nameOf(ticket)}" has been scheduled.`)
  }

  return (
    <>
      {store.printOptionsVisible && (
        <PrintOptionsModal
          onPrintBill={() => handlePrintBills(store.ticketsToPrint, viewer)}
          onPrintTicket={() => handlePrintTickets(store.ticketsToPrint)}
          onClose={() => store.setPrintOptionsVisible(false)}
        />
      )}
      {toAssign && (
        <TicketAssignmentModal
          ticketId={toAssign.id}
          ticketName={nameOf(toAssign)}
          currentAssignedTo={toAssign.assigned_to}
          onAssignmentComplete={closeAssignment}
          onClose={closeAssignment}
        />
      )}
      {toSchedule && (
        <ScheduleTicketModal
          ticketName={nameOf(toSchedule)}
          onSchedule={() => schedule(toSchedule)}
          onClose={() => store.setScheduleModalVisible(false)}
        />
      )}
    </>
  )
}
