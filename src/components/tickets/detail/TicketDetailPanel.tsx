import { useState } from 'react'
import { StyleSheet, View } from 'react-native'

import { findClosureNotice } from '@/components/sale/chargeable-ticket'
import { PasscodeOverrideModal } from '@/components/team/PasscodeOverrideModal'
import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { usePalette } from '@/hooks/theme/usePalette'
import { useWanted } from '@/hooks/useWanted'
import { showAlert } from '@/services/platform/device/alert'
import type { PaymentContext } from '@/types/cart'
import type { TicketWithItems } from '@/types/ticket'

import { canAccessTicket, listMergeCandidates } from '../board/rules'
import { ticketName } from '../board/texts'
import { useViewer } from '../board/useViewer'
import { MergeTicketModal } from '../dialogs/MergeTicketModal'
import { SplitTicketModal } from '../dialogs/SplitTicketModal'
import { VoidTicketReasonModal } from '../dialogs/VoidTicketReasonModal'
import { handlePrintBillDirect, handlePrintKitchenTicket } from '../printing/print-ticket'
import { hideDetail } from './selection'
import { TicketActions } from './TicketActions'
import { TicketFacts } from './TicketFacts'
import { useTicketChanges } from './useTicketChanges'
import { useTicketCharge } from './useTicketCharge'
import { useTicketGuard } from './useTicketGuard'

interface TicketDetailPanelProps {
  ticket: TicketWithItems
  openTickets: readonly TicketWithItems[]
  onRefresh: () => Promise<void>
  onCollect: (payment: PaymentContext) => void
}

/** One ticket with all that can be done to it. Mounted only while it is open. */
export function TicketDetailPanel({ ticket, openTickets, onRefresh, onCollect }: TicketDetailPanelProps) {
  const { borderColor } = usePalette()
  const isTablet = useIsTablet()
  const viewer = useViewer()
  const { authorize, pad } = useTicketGuard()
  const { refusal, handleCompleteTicket } = useTicketCharge(onCollect)
  const changes = useTicketChanges(ticket, authorize)
  const [opened, setDialog] = useState<'merge' | 'split' | 'void' | null>(null)
  const closure = findClosureNotice(ticket)
  const dialog = closure ? null : opened
  const closeDialog = () => setDialog(null)
  const beginAttempt = useWanted()
  function openDialog(next: typeof opened) {
    // Gives up a payment that is being prepared: its sheet would come up over the dialog.
    beginAttempt()
    setDialog(next)
  }

  const handleVoidTicket = () =>
    canAccessTicket(ticket, viewer)
      ? openDialog('void')
      : showAlert('Access Denied', "You don't have permission to void this ticket.")

  async function mergeIn(sourceId: string) {
    const source = openTickets.find(({ id }) => id === sourceId)
    if (source && (await changes.handleConfirmMerge(source))) closeDialog()
  }

  const handlers = {
    update: changes.handleUpdateTicket,
    bill: () =>
      authorize('bill_print', ticket).then((leave) => leave && handlePrintBillDirect(ticket, leave)),
    ticket: () =>
      authorize('ticket_print', ticket).then((leave) => leave && handlePrintKitchenTicket(ticket, leave)),
    merge: () => openDialog('merge'),
    split: () => openDialog('split'),
    void: handleVoidTicket,
  }
  // On phones it stands below the order, always in sight.
  const complete = (
    <Button
      icon="checkmark-circle"
      label="Complete Ticket"
      disabled={refusal}
      onPress={() => handleCompleteTicket(ticket, beginAttempt())}
    />
  )
  const actions = (
    <Section title="Ticket Actions">
      <TicketActions ticket={ticket} handlers={handlers}>
        {isTablet && complete}
      </TicketActions>
    </Section>
  )

  return (
    <>
      <CenteredModalSheet
        visible
        size="wide"
        title="Ticket Details"
        onClose={() => hideDetail()}
        footer={!isTablet && !closure && complete}
      >
        <View style={styles.sides}>
          <View style={styles.facts}>
            <Page>
              <TicketFacts ticket={ticket} />
              {!isTablet && actions}
            </Page>
          </View>
          {isTablet && (
            <View style={[styles.actions, { borderColor }]}>
              <Page>{actions}</Page>
            </View>
          )}
        </View>
      </CenteredModalSheet>
      {dialog === 'void' && (
        <VoidTicketReasonModal
          ticketName={ticketName(ticket)}
          onClose={closeDialog}
          onConfirm={async (reason) => (await changes.confirmVoidTicket(reason)) && onRefresh()}
        />
      )}
      {dialog === 'merge' && (
        <MergeTicketModal
          currentTicketId={ticket.id}
          tickets={listMergeCandidates(ticket, openTickets, viewer)}
          isLoading={changes.isMoving}
          onClose={closeDialog}
          onConfirm={mergeIn}
        />
      )}
      {dialog === 'split' && (
        <SplitTicketModal
          items={ticket.items}
          isLoading={changes.isMoving}
          onClose={closeDialog}
          onConfirm={async (request) => (await changes.handleConfirmSplit(request)) && closeDialog()}
        />
      )}
      <PasscodeOverrideModal {...pad} />
    </>
  )
}

const styles = StyleSheet.create({
  sides: { flex: 1, flexDirection: 'row' },
  facts: { flex: 1, minWidth: 0 },
  actions: { width: 280, borderLeftWidth: 1 },
})
