/*
 * Splits a ticket by letting the operator set, for each line, the quantity that goes to a new one.
 * The chosen quantities are held by line id; planSplit turns them and the lines into the rows, the
 * totals of both sides and the moves to send. A step in a row replaces only that line's entry, and
 * the next render plans everything again.
 */
import { useState } from 'react'

import { TextField } from '@/components/ui/form/TextField'
import { Label, type Tone } from '@/components/ui/Label'
import { Card, Row } from '@/components/ui/layout'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { usePress } from '@/components/ui/usePress'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { useFreshState } from '@/hooks/useFreshState'

import { planSplit, type SplitLine, type SplitRequest, type SplitShare } from './split-plan'
import { SplitLineRow } from './SplitLineRow'
import { TicketActionDialog } from './TicketActionDialog'

interface SplitTicketModalProps {
  items: readonly SplitLine[]
  isLoading?: boolean
  onClose: () => void
  /** Splits, tells of a failure, and closes the dialog on success. */
  onConfirm: (request: SplitRequest) => Promise<unknown>
}

/** Chooses how much of each line moves to a new ticket. Mounted only while it is open. */
export function SplitTicketModal({ items, isLoading = false, onClose, onConfirm }: SplitTicketModalProps) {
  // Kept apart from the moves: when the quantities change from "a:2,b:1" to "a:3,b:1", the moves
  // start again but the typed name stays.
  const [name, setName] = useState('')
  // Starts again only when the ticket's lines have changed, not for every new list of them.
  const [toMove, changeMoves] = useFreshState(items.map(({ id, quantity }) => `${id}:${quantity}`).join(), {})
  // Planned anew in each render and not stored, so the totals on screen and the moves that are
  // sent come from the same plan.
  const { rows, moves, moved, staying } = planSplit(items, toMove)
  // A blank name is sent as undefined, since the field is optional.
  const { press: split, isBusy } = usePress(() =>
    onConfirm({ moves, newTicketName: name.trim() || undefined }),
  )

  // The frame spreads the action after its own loading flag, so the flag given here replaces that
  // one and has to include isBusy itself. Of the two reasons for disabling, nothing moved comes
  // first; with 3 moved and 0 staying the second one shows, and with 2 and 1 the button is
  // enabled.
  return (
    <TicketActionDialog
      title="Split ticket"
      isBusy={isBusy}
      onClose={onClose}
      action={{
        label: 'Split',
        icon: 'git-branch-outline',
        loading: isBusy || isLoading,
        disabled:
          moved.count <= 0 ? 'Move at least one item.' : staying.count <= 0 && 'At least one item must stay.',
        onPress: split,
      }}
    >
      <Page>
        <Section
          title="Move items to a new ticket"
          description="Set how many of each line to move. At least one item must stay."
        >
          <TextField label="NEW TICKET NAME" placeholder="Optional" value={name} onChangeText={setName} />
          <Row>
            <Share title="STAYING" tone="plain" {...staying} />
            <Share title="NEW TICKET" tone="primary" {...moved} />
          </Row>
        </Section>
        <Section
          rows
          title="Line items"
          action={
            <Label kind="overline" tone="muted">
              QTY TO MOVE
            </Label>
          }
        >
          {rows.map((row) => (
            <SplitLineRow
              key={row.line.id}
              row={row}
              disabled={isBusy}
              onMove={(quantity) => changeMoves((previous) => ({ ...previous, [row.line.id]: quantity }))}
            />
          ))}
        </Section>
      </Page>
    </TicketActionDialog>
  )
}

/**
 * One side of the split, its worth and its count. Only a count of exactly 1 reads "item"; 0 and 3
 * read "items".
 */
function Share({ title, tone, value, count }: SplitShare & { title: string; tone: Tone }) {
  const money = useCurrencyFormatter()
  return (
    <Card accessible fill gap={0} padding="md">
      <Label kind="overline" tone={tone}>
        {title}
      </Label>
      <Label kind="heading" tone={tone} figure>
        {money(value)}
      </Label>
      <Label kind="caption" tone="muted">{`${count} ${count === 1 ? 'item' : 'items'}`}</Label>
    </Card>
  )
}
