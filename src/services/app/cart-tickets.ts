import type { CartStore, POSCart } from '@/services/domain/cart/cart-store'
import { refreshTables } from '@/services/domain/cart/ticket-caches'
import { ticketLineIdOf } from '@/services/domain/cart/ticket-lines'
import { broadcastTicketCreated, sendKdsTicketPush } from '@/services/domain/kds-push-service'
import { KitchenAutoPrinter, type KitchenPrintResult } from '@/services/domain/printing/kitchen-auto-printer'
import { failedPrint } from '@/services/domain/printing/kitchen-auto-printer/failure-text'
import { noteOwnRound } from '@/services/domain/printing/own-rounds'
import { ticketService } from '@/services/domain/ticket-service'
import { getLocalBillPrintCount } from '@/services/domain/ticket-service/action-events'
import { needsApproval } from '@/services/domain/ticket-service/action-policy'
import { nextWriteTime } from '@/services/domain/ticket-service/outbox'
import {
  contradictsSlips,
  lineKey,
  TicketUpdateService,
} from '@/services/domain/ticket-service/line-comparison'
import { makeTicketCode, ticketNameOf } from '@/services/domain/ticket-service/ticket-code'
import { backendNow } from '@/services/platform/backend-clock'
import { showAlert } from '@/services/platform/device/alert'
import { randomUUID } from '@/services/platform/device/random'
import { mayBeOnline } from '@/services/platform/online'
import { whenPageEnds } from '@/services/platform/page-end'
import { useAuthStore } from '@/store/useAuthStore'
import { useLocalTicketPrintGuardStore } from '@/store/useLocalTicketPrintGuardStore'
import { useLocationStore } from '@/store/useLocationStore'
import { useTeamStore } from '@/store/useTeamStore'
import { useTicketActionPolicyStore } from '@/store/useTicketActionPolicyStore'
import type { CartLine, TicketLineSnapshot } from '@/types/cart'
import type { TicketAnswer, TicketBundle, TicketSaveInput, TicketWithItems } from '@/types/ticket'
import { messageOf, reasonOf } from '@/utils/errors'
import { toCents } from '@/utils/money'

import { takePaidOff } from './checkout/end-sale'
import { findSaleId } from './checkout/phone-requests/sale-id'
import { inTurnOfSale, moveRequestsToTicket } from './checkout/phone-requests/saved-sale'
import { findSplitOfSale } from './checkout/split-of-sale'
import { offerNewOrder } from './closed-ticket'
import { findTicketInTime } from './latest-ticket'
import {
  authorizeTicketAction,
  consumeAddItemsAuthorization,
  getPendingAddItemsAuthorization,
  hasApprovedAddItems,
  markTicketActionResult,
  TicketActionOverrideRequiredError,
} from './ticket-action-guard'

// Saves the cart as a new ticket, or updates the ticket in it. Both answer null when they refuse or fail, and tell the
// cashier why.

export interface TicketRequest {
  name: string
  notes?: string
  /** By default whoever serves the ticket already, and the operator for a new one. */
  assignedTo?: string | null
  autoPrint?: boolean
  tableId?: string | null
  /** The event that allowed the change of a billed ticket. */
  actionAuthorizationId?: string
}

export interface StoredTicket {
  ticket: TicketSaveInput
  /** Null when nothing was sent to the kitchen. Never rejects, but may take long with a dead printer. */
  printing: Promise<KitchenPrintResult> | null
  /** Dishes on the kitchen's earlier slips have changed or gone, but only added dishes are printed. */
  contradictsSlips?: boolean
  /** What those slips call the ticket, if that has changed. */
  nameOnSlips?: string | null
}

function refuse(title: string, message: string): null {
  showAlert(title, message)
  return null
}

const operator = () => useTeamStore.getState().currentTeamMember
const currentLocation = () => useLocationStore.getState().currentLocation

function ticketOf(sale: POSCart, request: TicketRequest, id: string, userId: string) {
  const member = operator()
  return {
    id,
    userId: member?.business_owner_id ?? userId,
    customerId: sale.selectedCustomer?.id ?? null,
    status: 'active' as const,
    notes: request.notes || sale.customerNote || null,
    totalAmount: sale.total,
    discountAmount: sale.discountAmount,
    ticketName: request.name,
    ticketSource: 'pos',
    assignedTo: request.assignedTo ?? sale.originalTicketFields?.assigned_to ?? member?.id ?? null,
    createdBy: sale.currentTicketCreatedBy ?? member?.id ?? null,
    locationId: currentLocation()?.id ?? null,
    tableId: request.tableId ?? null,
    updatedAt: nextWriteTime(),
  }
}

/** More of a dish, or another note, is new work for the kitchen. A line without such a change stays served. */
const isAsOrdered = (line: CartLine, saved: TicketLineSnapshot) =>
  line.quantity <= saved.quantity &&
  (line.note ?? '') === (saved.note ?? '') &&
  lineKey(line) === lineKey(saved)

function linesOf({ items, originalTicketSnapshot: saved }: POSCart, ticketId: string) {
  const { cartItemsToTicketItems, compareTicketItems } = TicketUpdateService
  const added = saved.length > 0 ? compareTicketItems(saved, cartItemsToTicketItems(items)).addedItems : []
  const addedKeys = new Set(added.map(lineKey))
  return items.map((line) => {
    const { ticketLine } = line
    const isLeftAlone = ticketLine && isAsOrdered(line, ticketLine)
    return {
      ...line,
      id: ticketLineIdOf(ticketId, line),
      is_new: isLeftAlone ? ticketLine.is_new : addedKeys.has(lineKey(line)),
      status: isLeftAlone ? ticketLine.status : undefined,
    }
  })
}

const kitchenMetaOf = ({ id, ticketCode, ticketName }: TicketSaveInput) => ({
  ticketId: id,
  ticketCode,
  ticketName: ticketName ?? '',
  teamMemberName: operator()?.preferred_name,
})

/** Does nothing offline: after a reconnect, these notices would hold up the tickets that wait to be sent. */
async function tellKitchenDisplays(ticket: TicketSaveInput & { createdAt: string }, userId: string) {
  if (!(await mayBeOnline())) return
  const { id: ticketId, locationId = null, createdAt, ticketName } = ticket
  broadcastTicketCreated({ ticketId, locationId, createdAt }).catch((error) =>
    console.warn('[POSCartProvider] Broadcast failed:', error),
  )
  void sendKdsTicketPush({ userId, locationId, ticketId, ticketName })
}

/**
 * A browser page that is closed leaves its cart to the next page. Once the device has stored the order, it is taken out of
 * the cart first: otherwise it would be ordered again.
 */
async function storeFrom(
  cart: CartStore,
  items: CartLine[],
  ticket: TicketSaveInput,
  store: typeof ticketService.storeTicket,
): Promise<TicketAnswer | null> {
  let forget = () => {}
  const onSaved = () => (forget = whenPageEnds(() => takePaidOff(cart, items)))
  return store(ticket, onSaved).finally(() => forget())
}

async function saveNew(cart: CartStore, request: TicketRequest): Promise<StoredTicket | null> {
  const sale = cart.getState()
  const { user } = useAuthStore.getState()
  if (!user) return refuse('Error', 'You must be logged in to save tickets.')
  if (sale.items.length === 0) return refuse('Cannot Save', 'Cart is empty.')

  const fields = ticketOf(sale, request, sale.getNewTicketId(), user.id)
  const ticketCode = makeTicketCode(fields.id, currentLocation()?.name, fields.locationId)
  const ticket = {
    ...fields,
    ticketCode,
    items: linesOf(sale, fields.id),
    createdAt: backendNow().toISOString(),
    loaded: { fields: null, items: [] },
    changeId: randomUUID(),
  }
  // Before the write: the backend's feed may be quicker than its answer.
  useLocalTicketPrintGuardStore.getState().addLocalTicketId(ticket.id)
  noteOwnRound(ticket.changeId)
  const moveRequestsBack = moveRequestsToTicket(sale.items, ticket.id)
  try {
    await storeFrom(cart, sale.items, ticket, ticketService.storeTicket)
  } catch (error) {
    console.error('Error saving ticket:', error)
    moveRequestsBack()
    return refuse('Save Failed', reasonOf(error, 'Could not save the ticket.'))
  }

  void tellKitchenDisplays(ticket, user.id)
  const printing = request.autoPrint
    ? KitchenAutoPrinter.printForNewTicket(sale.items, kitchenMetaOf(ticket), ticket.changeId).catch(
        failedPrint('[POSCartProvider] Ticket print failed:'),
      )
    : null
  refreshTables()
  takePaidOff(cart, sale.items)
  return { ticket, printing }
}

/**
 * Whether the lines in the cart differ from those of the bill, and nobody has approved that. Also finds a bill that was
 * printed here or elsewhere after the ticket came into the cart.
 */
export async function isChangeProtected(
  cart: CartStore,
  ticketId: string,
  /** The ticket, if it was read just now. */
  latest?: TicketWithItems | null,
): Promise<boolean> {
  const { currentTicketBillPrintCount: countInCart, originalTicketSnapshot, items } = cart.getState()
  const asks = (count: number) =>
    needsApproval(useTicketActionPolicyStore.getState().policy, 'add_items', count)
  // A shop that wants no PIN for this does not wait for the ticket to be read.
  const isChanged = ticketService.haveTicketItemsChanged(originalTicketSnapshot, items)
  if (!asks(1) || !isChanged || hasApprovedAddItems(ticketId)) return false
  // This read also renews the copy on the device, which counts the bills below.
  const ticket = latest === undefined ? await findTicketInTime(ticketId) : latest
  // A closed ticket needs no PIN: the save refuses it anyway.
  if (ticket && ticket.status !== 'active') return false
  const count = countInCart || (await getLocalBillPrintCount(ticketId))
  if (count !== countInCart) cart.setState({ currentTicketBillPrintCount: count })
  return asks(count)
}

/** Allows the operator to change the lines of the ticket in the cart. Throws when a PIN is needed or wrong. */
export function authorizeAddItems(cart: CartStore, locationId: string, pin?: string) {
  const { currentTicketId, currentTicketBillPrintCount: bill_print_count } = cart.getState()
  const ticket = { id: currentTicketId ?? '', bill_print_count }
  return authorizeTicketAction({ ticket, action: 'add_items', locationId, pin })
}

function printUpdate(
  { items, originalTicketSnapshot }: POSCart,
  ticket: TicketSaveInput & { changeId: string },
) {
  if (originalTicketSnapshot.length === 0) {
    console.warn('[POSCartProvider] Skipping update print: missing snapshot for delta print.')
    return null
  }
  return KitchenAutoPrinter.printForTicketUpdate(
    items,
    originalTicketSnapshot,
    kitchenMetaOf(ticket),
    ticket.changeId,
  ).catch(failedPrint('[POSCartProvider] Auto print (update) failed:'))
}

const tellMerged = ({ ticket }: TicketBundle) =>
  showAlert(
    'Ticket merged',
    `This ticket was merged into "${ticketNameOf(ticket)}" on another register. What you have added is there.`,
  )

/** Another register may have moved the guests: the food must find them. */
const whereaboutsOf = ({ ticket, moved_to }: TicketAnswer) => {
  const { ticket_name, ticket_code, table_id } = moved_to?.ticket ?? ticket
  return { ticketName: ticket_name, ticketCode: ticket_code, tableId: table_id }
}

async function update(cart: CartStore, request: TicketRequest): Promise<StoredTicket | null> {
  const sale = cart.getState()
  const { currentTicketId: id, currentTicketCode: ticketCode } = sale
  const { user } = useAuthStore.getState()
  if (!user) return refuse('Error', 'You must be logged in to update tickets.')
  if (!id) return refuse('Error', 'No ticket is currently loaded to update.')
  if (sale.items.length === 0) return refuse('Cannot Update', 'Cart is empty.')
  // Its split payment would leave added lines unpaid. But its guests may move to another table.
  const isOtherBill =
    ticketService.haveTicketItemsChanged(sale.originalTicketSnapshot, sale.items) ||
    toCents(sale.discountAmount) !== toCents(sale.originalTicketFields?.discount_amount ?? 0) ||
    sale.selectedCustomer?.id !== (sale.originalTicketFields?.customer_id ?? undefined)
  if (isOtherBill && findSplitOfSale(id)?.results.length) {
    const message = 'Part of this ticket has been paid. Press Charge to finish its split payment first.'
    return refuse('Cannot Update', message)
  }

  let moveRequestsBack: (() => void) | undefined
  const { originalTicketFields, originalTicketSnapshot } = sale
  try {
    let actionAuthorizationId = request.actionAuthorizationId ?? getPendingAddItemsAuthorization(id)
    if (!request.actionAuthorizationId && (await isChangeProtected(cart, id))) {
      const locationId = currentLocation()?.id
      if (!locationId)
        return refuse('Location Required', 'Select a location before updating a billed ticket.')
      actionAuthorizationId = (await authorizeAddItems(cart, locationId)).eventId
    }

    const fields = ticketOf(sale, request, id, user.id)
    const ticket = {
      ...fields,
      ticketCode,
      actionAuthorizationId,
      items: linesOf(sale, id),
      loaded: { fields: originalTicketFields ?? {}, items: originalTicketSnapshot },
      changeId: randomUUID(),
    }
    useLocalTicketPrintGuardStore.getState().addLocalTicketId(id)
    noteOwnRound(ticket.changeId)
    if (isOtherBill) moveRequestsBack = moveRequestsToTicket(sale.items, id)
    const answer = await storeFrom(cart, sale.items, ticket, ticketService.storeTicketUpdate)
    if (answer?.moved_to) tellMerged(answer.moved_to)
    if (actionAuthorizationId) {
      consumeAddItemsAuthorization(id)
      void markTicketActionResult(actionAuthorizationId, 'succeeded')
    }
    const served = { ...ticket, ...(answer && whereaboutsOf(answer)) }
    const printing = request.autoPrint ? printUpdate(sale, served) : null
    refreshTables()
    takePaidOff(cart, sale.items)
    const isRenamed = request.name !== sale.currentTicketName && contradictsSlips(originalTicketSnapshot, [])
    return {
      ticket: served,
      printing,
      contradictsSlips: contradictsSlips(originalTicketSnapshot, sale.items),
      nameOnSlips: isRenamed ? sale.currentTicketName : null,
    }
  } catch (error) {
    if (error instanceof TicketActionOverrideRequiredError) throw error
    moveRequestsBack?.()
    console.error('Error updating ticket:', error)
    const closed = /^Ticket is already (\w+)/.exec(messageOf(error))?.[1]
    if (closed) {
      const isNewOrder = await offerNewOrder(cart, closed === 'voided' ? 'voided' : 'paid')
      return isNewOrder ? saveNew(cart, request) : null
    }
    return refuse('Update Failed', reasonOf(error, 'Could not update the ticket.'))
  }
}

const inTurn =
  (save: typeof saveNew): typeof saveNew =>
  (cart, request) =>
    inTurnOfSale(findSaleId(cart.getState().items), () => save(cart, request))

export const saveAsTicket = inTurn(saveNew)

/** Throws `TicketActionOverrideRequiredError` when the owner's or a manager's PIN is needed first. */
export const updateTicket = inTurn(update)
