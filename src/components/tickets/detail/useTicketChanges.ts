import { router } from 'expo-router'
import { use } from 'react'

import { mayChangePartPaid } from '@/components/sale/chargeable-ticket'
import { holdsUnsavedLines, mayReplaceCart } from '@/components/sale/unsaved-order'
import { SALE_SCREEN } from '@/constants/routes'
import { useMergeTickets, useSplitTicket } from '@/hooks/queries/useTicketCacheWrites'
import { useUpdateTicketStatus } from '@/hooks/queries/useTicketWrites'
import { POSCartContext } from '@/hooks/usePOSCart'
import { showToast } from '@/services/domain/app-functions'
import { ticketService } from '@/services/domain/ticket-service'
import { refreshTables } from '@/services/domain/cart/ticket-caches'
import { showAlert } from '@/services/platform/device/alert'
import { formatMoney } from '@/store/format-currency'
import type { TicketWithItems } from '@/types/ticket'

import { canAccessTicket } from '../board/rules'
import { formatDisplayTicketId } from '../board/texts'
import { useViewer } from '../board/useViewer'
import type { SplitRequest } from '../dialogs/split-plan'
import type { VoidChoice } from '../dialogs/void-reasons'
import { hideDetail, showDetail } from './selection'
import { useRecall } from './useRecall'
import type { Authorize } from './useTicketGuard'

/** The write has told why it failed. */
const notDone = () => null

/** Adding to the ticket, merging, splitting and voiding it. Merge and split return whether they were made. */
export function useTicketChanges(ticket: TicketWithItems, authorize: Authorize) {
  const cart = use(POSCartContext)!
  const viewer = useViewer()
  const { memberId = null } = viewer
  const merge = useMergeTickets()
  const split = useSplitTicket()
  const status = useUpdateTicketStatus()
  const recall = useRecall(authorize, ['Error', 'Failed to load ticket for editing.'])

  /**
   * Asks before unsaved changes of these tickets are lost. False when they must stay. Otherwise returns a function to
   * call once the tickets are changed. It empties the cart of their old lines, which would be charged or saved again.
   * What was rung up meanwhile stays.
   */
  async function askForRelease(...ticketIds: string[]): Promise<false | (() => void)> {
    const holdsOne = () => ticketIds.includes(cart.getState().currentTicketId ?? '')
    const mayReplace = holdsOne() ? await mayReplaceCart(cart) : () => !holdsUnsavedLines(cart.getState())
    return (
      mayReplace &&
      (() => {
        if (holdsOne() && mayReplace()) cart.getState().clearCart()
        refreshTables()
      })
    )
  }

  async function handleUpdateTicket() {
    if (!canAccessTicket(ticket, viewer))
      return showAlert('Access Denied', "You don't have permission to update tickets.")
    if (!(await recall(ticket))) return
    hideDetail(ticket.id)
    router.navigate(SALE_SCREEN)
  }

  async function showDeviceCopy() {
    const deviceCopy = await ticketService.getOfflineTicketById(ticket.id)
    if (deviceCopy) showDetail(deviceCopy)
  }

  async function handleConfirmMerge(source: TicketWithItems) {
    const release = await askForRelease(ticket.id, source.id)
    if (!release || !(await mayChangePartPaid('Merge', ticket, source))) return false
    const input = { targetId: ticket.id, sourceId: source.id, voidedBy: memberId }
    const result = await merge.mutateAsync(input).catch(notDone)
    if (!result) return false
    release()
    await showDeviceCopy()
    const message = `${formatDisplayTicketId(source)} was merged into ${formatDisplayTicketId(result.target.ticket)}.`
    const discount = source.discount_amount
    showToast(discount ? `${message} Its discount of ${formatMoney(discount)} has ended.` : message)
    return true
  }

  async function handleConfirmSplit(request: SplitRequest) {
    const release = await askForRelease(ticket.id)
    if (!release || !(await mayChangePartPaid('Split', ticket))) return false
    // By default it has the old ticket's name: "Order #1f3c9a" would tell nobody whose it is.
    const newTicketName = request.newTicketName ?? ticket.ticket_name
    const input = { ...request, newTicketName, ticketId: ticket.id, createdBy: memberId }
    const result = await split.mutateAsync(input).catch(notDone)
    if (!result) return false
    release()
    await showDeviceCopy()
    const newTicket = result.newTicket.ticket
    const discount = newTicket.discount_amount
    const message = `Created ${formatDisplayTicketId(newTicket)}.`
    showToast(discount ? `${message} Of the discount, ${formatMoney(discount)} went with it.` : message)
    return true
  }

  /** Returns whether it is voided. Throws when that fails; the write has told of it. */
  async function confirmVoidTicket({ code, note }: VoidChoice) {
    const release = await askForRelease(ticket.id)
    if (!release || !(await mayChangePartPaid('Void', ticket))) return false
    const reason = { voidReasonCode: code, voidReasonNote: note, voidedBy: memberId }
    await status.mutateAsync({ ticketId: ticket.id, status: 'void', ...reason })
    release()
    hideDetail(ticket.id)
    return true
  }

  return {
    handleUpdateTicket,
    handleConfirmMerge,
    handleConfirmSplit,
    confirmVoidTicket,
    isMoving: merge.isPending || split.isPending,
  }
}
