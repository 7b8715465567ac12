/*
 * Shows one online order in full and lets staff who may edit tickets change its status or convert
 * it to a ticket. Both mutations share one busy flag, so only one can be started at a time from
 * the buttons. The order comes from the list and can change under the open sheet, so its status is
 * compared with the one at opening and the one last requested here. Results are told by alert,
 * even when the sheet is no longer in sight.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { confirm } from '@/components/ui/confirm'
import { Label } from '@/components/ui/Label'
import { Column, Divider, Row } from '@/components/ui/layout'
import { Notice } from '@/components/ui/Notice'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { useConvertOnlineOrderToTicket, useUpdateOnlineOrderStatus } from '@/hooks/queries/useOnlineOrders'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { useIsShown } from '@/hooks/useIsShown'
import { useNow } from '@/hooks/useNow'
import { hasFailedPayment, OnlineOrderMovedOn } from '@/services/domain/online-order-service'
import { formatTicketCodeForDisplay } from '@/services/domain/ticket-service/ticket-code'
import { showAlert } from '@/services/platform/device/alert'
import { useCanEditTickets } from '@/store/useTeamStore'
import type { OnlineOrder, OnlineOrderLineItem, OnlineOrderStatus } from '@/types/online-order'
import { codeOf, messageOf } from '@/utils/errors'

import { customerOf, listOrderFacts, orderLineName } from './order-texts'

interface OnlineOrderSheetProps {
  /** As the list has it now: another register may take it while the sheet is open. */
  order: OnlineOrder
  /**
   * Awaited after a conversion only, when the ticket has already been made.
   */
  onRefresh: () => Promise<void>
  onClose: () => void
}

/** Mounted only while it is open. */
export function OnlineOrderSheet({ order, onRefresh, onClose }: OnlineOrderSheetProps) {
  const money = useCurrencyFormatter()
  const now = useNow()
  const canEdit = useCanEditTickets()
  const statusChange = useUpdateOnlineOrderStatus()
  const conversion = useConvertOnlineOrderToTicket()
  const { status } = order
  // State keeps its first value, so this stays the status at opening while the order itself moves
  // on.
  const [openedAs] = useState(status)
  // A status change blocks conversion and the other way round, so the two can't be started on top
  // of each other.
  const disabled = statusChange.isPending || conversion.isPending
  // Tells a change made here from one made elsewhere. Opened as NEW and acknowledged here, the
  // order shows no notice. If it then turns FULFILLED on another register, that is neither the
  // opening status nor the last one requested, and the warning appears. While a change is pending
  // it is held back, as the list may be ahead of the answer.
  const isOwnDoing = disabled || [openedAs, statusChange.variables?.status].includes(status)
  const isShown = useIsShown()

  /** Without the order in sight, the notice says whose it is. */
  const tell = (title: string, message: string) =>
    showAlert(title, isShown() ? message : `${customerOf(order)}: ${message}`)

  // Returns a handler instead of running at once, so it can be given straight to a button. Along
  // with the new status goes the one on screen at this render, as seen.
  const markAs = (next: OnlineOrderStatus) => () =>
    statusChange.mutateAsync({ id: order.id, status: next, seen: status }).then(
      () => tell('Success', `Order marked as ${next.toLowerCase()}.`),
      (error) => {
        console.error('Error updating online order status:', error)
        // An order that has moved on explains itself in its own message, while other errors get a
        // general one. Both are handled here, so the returned promise doesn't reject for a failed
        // change.
        if (error instanceof OnlineOrderMovedOn) tell('Order not changed', error.message)
        else tell('Error', 'Failed to update online order status.')
      },
    )

  /** Asks first: a cancelled order does not come back, and in other sheets "Cancel" only closes them. */
  async function cancel() {
    const isSure = await confirm({
      title: 'Cancel Order',
      message: `The order of ${customerOf(order)} cannot be taken up again.`,
      confirmText: 'Cancel order',
      cancelText: 'Keep order',
      isDestructive: true,
    })
    // This handler belongs to the render in which Cancel was pressed. The status sent as seen is
    // therefore the one the user was looking at then, not one that arrived while the question was
    // open.
    if (isSure) await markAs('CANCELLED')()
  }

  // Both handlers go to a single then, so the second hears only of a failed conversion. A failing
  // refresh is not reported as one, since the ticket exists by that time.
  const convert = () =>
    conversion.mutateAsync(order).then(
      ({ ticketCode, ticketId }) => {
        const code = formatTicketCodeForDisplay(ticketCode, ticketId, 'ONL')
        tell('Ticket created', `Online order converted to ticket ${code}.`)
        // The sheet may have been closed while the conversion ran, and then there is nothing left
        // to close. The list is refreshed either way.
        if (isShown()) onClose()
        return onRefresh()
      },
      (error) => {
        console.error('Error converting online order to ticket:', error)
        // Errors whose code begins with ONLINE_ORDER_ carry a message fit to show, such as why the
        // order was refused. For others the details stay in the log.
        if (codeOf(error)?.startsWith('ONLINE_ORDER_')) tell('Order not converted', messageOf(error))
        else tell('Error', 'Failed to convert online order to ticket.')
      },
    )

  // Shared by Fulfill and Cancel, which split one row evenly.
  const inRow = { compact: true, fill: true, disabled }
  // A new order offers all four actions, an acknowledged one loses Acknowledge, and a fulfilled
  // one can only be converted. Cancelled orders, and users who may not edit tickets, get no footer
  // buttons.
  const actions = canEdit && status !== 'CANCELLED' && (
    <Column gap="sm">
      {status === 'NEW' && (
        <Button
          compact
          variant="secondary"
          label="Acknowledge"
          disabled={disabled}
          onPress={markAs('ACKNOWLEDGED')}
        />
      )}
      {status !== 'FULFILLED' && (
        <Row gap="sm">
          <Button {...inRow} variant="secondary" label="Fulfill" onPress={markAs('FULFILLED')} />
          <Button {...inRow} variant="danger" label="Cancel" onPress={cancel} />
        </Row>
      )}
      <Button label="Convert To Ticket" disabled={disabled} onPress={convert} />
    </Column>
  )

  return (
    <CenteredModalSheet visible fitsContent title="Online Order" footer={actions} onClose={onClose}>
      <Page>
        {!isOwnDoing && (
          <Notice tone="warning" text={`This order was marked as ${status.toLowerCase()} meanwhile.`} />
        )}
        {hasFailedPayment(order) && (
          <Notice
            tone="warning"
            text="The online payment for this order has failed. Converting records it as paid."
          />
        )}
        <Column gap="xs">
          <Label kind="title">{customerOf(order)}</Label>
          {listOrderFacts(order, now).map((fact) => (
            <Label key={fact} selectable>
              {fact}
            </Label>
          ))}
        </Column>
        <Section title="Items:">
          {order.line_items.map((line, index) => (
            <OrderLine key={index} line={line} />
          ))}
        </Section>
        <Divider />
        <Label kind="heading" figure>{`Total: ${money(order.total_amount)}`}</Label>
      </Page>
    </CenteredModalSheet>
  )
}

function OrderLine({ line }: { line: OnlineOrderLineItem }) {
  const money = useCurrencyFormatter()
  const isTablet = useIsTablet()
  // Built once and placed by screen size: at the end of the row on a tablet, under the name on a
  // phone, where the name is also cut to three lines.
  const total = <Label figure>{money(line.totalPrice)}</Label>
  return (
    <Row>
      <Label kind="strong" figure>{`${line.quantity}x`}</Label>
      <Column fill gap={0}>
        <Label kind="strong" numberOfLines={isTablet ? undefined : 3}>
          {orderLineName(line)}
        </Label>
        {!isTablet && total}
      </Column>
      {isTablet && total}
    </Row>
  )
}
