import type { ReactNode } from 'react'

import { findClosureNotice } from '@/components/sale/chargeable-ticket'
import { Button } from '@/components/ui/Button'
import type { GlyphName } from '@/components/ui/glyph'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { useCanEditTickets, useCanVoidTickets } from '@/store/useTeamStore'
import type { Ticket } from '@/types/ticket'

import { canRestructure } from '../board/rules'

type Action = 'update' | 'bill' | 'ticket' | 'merge' | 'split' | 'void'

interface TicketActionsProps {
  ticket: Ticket
  handlers: Record<Action, () => unknown>
  /** Comes first, while the ticket is open. */
  children?: ReactNode
}

/** Only the buttons that the operator's role allows. */
export function TicketActions({ ticket, handlers, children }: TicketActionsProps) {
  const canEdit = useCanEditTickets()
  const canVoid = useCanVoidTickets()
  if (ticket.status === 'completed')
    return <Label tone="muted">No actions available for a completed ticket.</Label>
  const closure = findClosureNotice(ticket)
  if (closure) return <Label tone="muted">{closure.message}</Label>

  const button = (action: Action, label: string, icon: GlyphName) => (
    <Button
      compact
      variant={action === 'void' ? 'danger' : 'secondary'}
      label={label}
      icon={icon}
      onPress={handlers[action]}
    />
  )
  const canMove = canEdit && canRestructure(ticket)
  return (
    <Column gap="sm">
      {children}
      {canEdit &&
        button('update', 'Add Items', ticket.bill_print_count > 0 ? 'lock-closed' : 'add-circle-outline')}
      {button('bill', 'Print Bill', 'receipt-outline')}
      {button('ticket', 'Print Ticket', 'restaurant-outline')}
      {canMove && button('merge', 'Merge', 'git-merge-outline')}
      {canMove && button('split', 'Split', 'git-branch-outline')}
      {canVoid && button('void', 'Void Ticket', 'close-circle-outline')}
    </Column>
  )
}
