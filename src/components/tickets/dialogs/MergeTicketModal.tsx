/*
 * Lets the operator search the other tickets, pick one and merge it into the current one. Search
 * text and picked id are the only state; the visible rows and the source are worked out from them
 * and the tickets in each render. The banner, the Merge button and the checked row follow that
 * source, so they agree on what a press would merge.
 */
import { useState } from 'react'

import { formatDisplayTicketId } from '@/components/tickets/board/texts'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import { Waiting } from '@/components/ui/list/QueryView'
import { SearchBox } from '@/components/ui/list/SearchBox'
import { Section } from '@/components/ui/screen/Section'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { usePress } from '@/components/ui/usePress'
import type { TicketWithItems } from '@/types/ticket'

import { TicketCheckRow } from '../TicketCheckRow'
import { TicketActionDialog } from './TicketActionDialog'

/**
 * The search reads the code and the names; the remaining fields serve the row, which is handed the
 * whole candidate.
 */
export type MergeCandidate = Pick<
  TicketWithItems,
  | 'id'
  | 'ticket_code'
  | 'ticket_name'
  | 'customer_name'
  | 'itemCount'
  | 'status'
  | 'total_amount'
  | 'discount_amount'
  | 'items'
>

interface MergeTicketModalProps {
  /** The ticket that takes the lines. */
  currentTicketId: string
  /**
   * May contain the current ticket, which is filtered out below.
   */
  tickets: readonly MergeCandidate[]
  isLoading?: boolean
  onClose: () => void
  /** Merges, tells of a failure, and closes the dialog on success. */
  onConfirm: (sourceId: string) => Promise<unknown>
}

/**
 * True when one of the three texts contains the search, without regard to case or outer spaces: "
 * WIN " becomes "win", which "Window" contains. A missing name counts as no match, and an empty
 * search matches whatever text is there.
 */
const matches = (ticket: MergeCandidate, search: string) =>
  [formatDisplayTicketId(ticket), ticket.ticket_name, ticket.customer_name].some((text) =>
    text?.toLowerCase().includes(search.trim().toLowerCase()),
  )

/** Chooses the ticket whose lines move into the current one. Mounted only while it is open. */
export function MergeTicketModal({
  currentTicketId,
  tickets,
  isLoading,
  onClose,
  onConfirm,
}: MergeTicketModalProps) {
  const [search, setSearch] = useState('')
  // An id and not the ticket itself, so that the choice is looked up anew among the current rows.
  // It is kept while the search hides its row and counts again when the row returns.
  const [selectedId, setSelectedId] = useState<string | null>(null)
  // Filtering passes the same ticket objects on, which is why the rows below can be compared with
  // the source by identity.
  const rows = tickets.filter((ticket) => ticket.id !== currentTicketId && matches(ticket, search))
  // A merge voids its source: one that the search hides, or that was closed elsewhere, is no choice.
  const source = rows.find(({ id }) => id === selectedId)
  // Without a source the press does nothing. While a merge runs, isBusy also disables the rows, so
  // the choice cannot be changed under it.
  const { press: merge, isBusy } = usePress(() => source && onConfirm(source.id))

  return (
    <TicketActionDialog
      title="Merge ticket"
      fitsContent={false}
      isBusy={isBusy}
      onClose={onClose}
      banner={
        source && (
          <Label center>
            Merging <Label kind="strong">{formatDisplayTicketId(source)}</Label> into this ticket
          </Label>
        )
      }
      action={{
        label: 'Merge',
        icon: 'git-merge-outline',
        disabled: !source && 'Select a ticket to merge in.',
        onPress: merge,
      }}
    >
      <Column padding="lg">
        <Section
          title="Select a ticket to merge in"
          description="Its items move into this ticket. The selected ticket is voided."
        >
          <SearchBox placeholder="Search name or code" value={search} onChangeText={setSearch} />
        </Section>
      </Column>
      {isLoading ? (
        <Waiting />
      ) : (
        <QueryList
          rows={rows}
          keyOf={({ id }) => id}
          empty={{
            title: 'No tickets available',
            subtitle: 'Open another active ticket at this location to merge.',
          }}
          renderRow={(ticket) => (
            <TicketCheckRow
              role="radio"
              leading={<StatusBadge label={formatDisplayTicketId(ticket)} />}
              title={ticket.customer_name || ticket.ticket_name || formatDisplayTicketId(ticket)}
              subtitle={`${ticket.itemCount} items`}
              ticket={ticket}
              isChecked={ticket === source}
              isSelected={ticket === source}
              disabled={isBusy}
              onPress={() => setSelectedId(ticket.id)}
            />
          )}
        />
      )}
    </TicketActionDialog>
  )
}
