import { useRef, useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { Chips } from '@/components/ui/Chips'
import { TextField } from '@/components/ui/form/TextField'
import { Row } from '@/components/ui/layout'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { useTeamMembers } from '@/hooks/queries/useTeam'
import { useTransferOpenOrders } from '@/hooks/queries/useTicketWrites'
import { showToast } from '@/services/domain/app-functions'
import { useCanViewAllTickets, useCurrentTeamMember, useTeamStore } from '@/store/useTeamStore'
import { counted } from '@/utils/counted'
import { formatTeamMemberName } from '@/utils/names'

import { OpenOrders } from './hand-over/OpenOrders'
import { Receivers } from './hand-over/Receivers'
import { useOrderSelection } from './hand-over/useOrderSelection'

interface HandOverProps {
  onClose: () => void
  /** Whose orders; without one, the operator's. */
  sourceMemberId?: string | null
  /** When no order has failed; before `onClose`. */
  onComplete?: (count: number) => void
  allowSkip?: boolean
  /** Before `onClose`. */
  onSkip?: () => void
}

/** Passes a member's open orders to another member. Each opening starts afresh. */
export const ShiftHandOverModal = ({ visible, ...props }: HandOverProps & { visible: boolean }) =>
  visible ? <HandOver {...props} /> : null

function HandOver({ onClose, sourceMemberId, onComplete, allowSkip, onSkip }: HandOverProps) {
  const operator = useCurrentTeamMember()
  const canViewAll = useCanViewAllTickets()
  const team = useTeamMembers()
  const knownMembers = useTeamStore(({ teamMembers }) => teamMembers)
  const transfer = useTransferOpenOrders()
  const [giverId, setGiverId] = useState(sourceMemberId ?? operator?.id ?? null)
  const [receiverId, setReceiverId] = useState<string | null>(null)
  const [note, setNote] = useState('')
  const selection = useOrderSelection(giverId)
  // Closed by the operator. The idle lock hides the sheet too, but then the operator still wants to leave.
  const wasClosed = useRef(false)

  const members = (team.data ?? knownMembers).filter((member) => member.is_active)
  const others = members.filter(({ id }) => id !== giverId)
  const giver = members.find(({ id }) => id === giverId) ?? operator
  const receiver = others.find(({ id }) => id === receiverId)
  const count = selection.selectedIds.length

  function chooseGiver(id: string) {
    setGiverId(id)
    if (id === receiverId) setReceiverId(null)
  }

  async function handOver() {
    if (!receiver) return
    const { transferred, failed } = await transfer.mutateAsync({
      ticketIds: selection.selectedIds,
      toMemberId: receiver.id,
      assignedBy: operator?.id ?? giverId,
      fromMemberId: giverId,
      notes: note.trim() || undefined,
    })
    if (failed.length > 0) {
      selection.noteHandedOver(transferred)
      showToast(`${transferred.length} of ${count} handed over — ${failed.length} failed, please retry`, true)
      return
    }
    showToast(`${counted(transferred.length, 'order')} handed over to ${formatTeamMemberName(receiver)}`)
    if (wasClosed.current) return
    onComplete?.(transferred.length)
    onClose()
  }

  function close() {
    wasClosed.current = true
    onClose()
  }

  function skip() {
    onSkip?.()
    onClose()
  }

  const footer = (
    <Row>
      {allowSkip && <Button variant="secondary" label="Skip" disabled={transfer.isPending} onPress={skip} />}
      <Button
        fill
        label={count > 0 ? `Hand over ${counted(count, 'order')}` : 'Hand over'}
        disabled={count === 0 ? 'Select at least one order.' : !receiver && 'Choose who takes the orders.'}
        onPress={handOver}
      />
    </Row>
  )

  return (
    <CenteredModalSheet
      visible
      fitsContent
      title="Shift Hand Over"
      subtitle={giver ? `From ${formatTeamMemberName(giver)}` : undefined}
      footer={footer}
      onClose={close}
    >
      <Page>
        {canViewAll && members.length > 1 && (
          <Section title="Handing over from">
            <Chips
              choices={members.map((member) => ({ value: member.id, label: formatTeamMemberName(member) }))}
              value={giverId}
              onChange={chooseGiver}
            />
          </Section>
        )}
        <OpenOrders selection={selection} />
        <Receivers query={team} members={others} chosenId={receiver?.id} onChoose={setReceiverId} />
        <TextField
          multiline
          numberOfLines={2}
          label="Note (optional)"
          placeholder="Add a note about this hand over..."
          value={note}
          onChangeText={setNote}
        />
      </Page>
    </CenteredModalSheet>
  )
}
