import { findLatestTicket } from '@/services/domain/ticket-service/lists'
import { getOfflineTicketById } from '@/services/domain/ticket-service/offline-reads'
import { PATIENCE_MS } from '@/services/domain/ticket-service/patience'
import { closedTicketError, isClosedStatus } from '@/services/domain/ticket-service/records'
import { getRecordById } from '@/services/platform/database/records'
import { showAlert } from '@/services/platform/device/alert'
import { appEvents } from '@/services/platform/events'
import { isRefusal } from '@/services/platform/sending'
import { useAuthStore } from '@/store/useAuthStore'
import type { AttachedCustomer, CartCustomer, CartLine, CartTicket } from '@/types/cart'
import type { TicketWithItems } from '@/types/ticket'
import { reasonOf } from '@/utils/errors'
import { withTimeLimit } from '@/utils/time'

import { snapshotOf, toCartLine, withAgreedPrice, withCatalogFacts } from './ticket-lines'
import { completeTicketPayment, hideTicketFromOpenList } from './ticket-payment'

export interface TicketToLoad {
  id: string
  name?: string | null
  code?: string | null
  notes?: string | null
  customerId?: string | null
  discountAmount?: number | null
  tableId?: string | null
  table_id?: string | null
  createdBy?: string | null
  assignedTo?: string | null
  locationId?: string | null
  billPrintCount?: number | null
  items: CartLine[]
}

export interface TicketActions {
  /**
   * Loads a ticket to be changed or charged. False when it is refused, and then the cashier was told why; also when
   * `mayTake` says no after the ticket was read. `latest` is the ticket, for a caller that has just read it.
   */
  recallOrder: (ticketId: string, mayTake?: () => boolean, latest?: TicketWithItems) => Promise<boolean>
  /** Puts the ticket into the cart at once. Returns the lines for the payment, with their taxes and their ticket. */
  prepareTicketForPayment: (ticket: TicketToLoad) => Promise<CartLine[]>
  hideCurrentTicketFromOpenList: () => Promise<void>
  /** Completes the cart's current ticket. Never throws. */
  completeCurrentTicket: (paymentId: number) => Promise<void>
}

export const noTicket = {
  currentTicketId: null,
  currentTicketName: null,
  currentTicketCode: null,
  currentTicketTableId: null,
  currentTicketCreatedBy: null,
  currentTicketBillPrintCount: 0,
  originalTicketSnapshot: [],
  originalTicketFields: null,
} satisfies CartTicket

interface TicketSale extends CartTicket {
  items: CartLine[]
  discountAmount: number
  selectedCustomer: AttachedCustomer | null
  customerNote: string
  ofOneCustomer: CartLine[] | null
}

interface Cart {
  get: () => TicketSale
  /** Works out the totals anew. */
  replace: (changes: Partial<TicketSale>) => void
}

const saleOf = ({ id, items, ...ticket }: TicketToLoad): TicketSale => ({
  items: items.map((line) =>
    withAgreedPrice({ ...line, ticketId: id, ticketName: ticket.name || undefined }),
  ),
  discountAmount: Number(ticket.discountAmount ?? 0),
  selectedCustomer: ticket.customerId ? { id: ticket.customerId } : null,
  customerNote: ticket.notes ?? '',
  currentTicketId: id,
  currentTicketName: ticket.name || null,
  currentTicketCode: ticket.code || null,
  currentTicketTableId: ticket.tableId ?? ticket.table_id ?? null,
  currentTicketCreatedBy: ticket.createdBy ?? null,
  currentTicketBillPrintCount: Number(ticket.billPrintCount ?? 0),
  originalTicketSnapshot: snapshotOf(items),
  originalTicketFields: {
    ticket_name: ticket.name || null,
    notes: ticket.notes || null,
    customer_id: ticket.customerId || null,
    table_id: ticket.tableId ?? ticket.table_id ?? null,
    assigned_to: ticket.assignedTo ?? null,
    location_id: ticket.locationId ?? null,
    discount_amount: Number(ticket.discountAmount ?? 0),
  },
  ofOneCustomer: null,
})

/** Only the id when the record cannot be read: without it, the next update would take the customer off the ticket. */
export const findAttachedCustomer = async (id: string): Promise<AttachedCustomer> =>
  (await getRecordById<CartCustomer>('customers', id)) ?? { id }

/** A customer that this device does not have is shown with the name and contacts on the ticket. */
async function customerOf(ticket: TicketWithItems): Promise<AttachedCustomer | null> {
  const { customer_id, customer_name, customer_phone: phone_number, customer_email: email } = ticket
  if (!customer_id) return null
  const onTicket = { first_name: customer_name ?? undefined, phone_number, email }
  return { ...onTicket, ...(await findAttachedCustomer(customer_id)) }
}

/** When the backend is in trouble, this device's copy is used. Changes to it are merged with the ticket later. */
async function findTicketToWorkOn(id: string): Promise<TicketWithItems | null> {
  const reading = findLatestTicket(id)
  const latest = await withTimeLimit(reading, PATIENCE_MS, () => undefined).catch((error) => {
    if (isRefusal(error)) throw error
    console.warn('The ticket as this device has it:', error)
  })
  return latest === undefined ? ((await getOfflineTicketById(id)) ?? reading) : latest
}

/** Returns the sale, or why there is none. */
async function loadTicket(id: string, latest?: TicketWithItems): Promise<TicketSale | string> {
  const ticket = latest ?? (await findTicketToWorkOn(id))
  if (!ticket) return 'Saved order not found.'
  const { status, customer_id } = ticket
  if (isClosedStatus(status)) throw closedTicketError(status, 'active')
  if (ticket.items.length === 0) return 'No items found in this ticket.'
  const sale = saleOf({
    id,
    name: ticket.ticket_name,
    code: ticket.ticket_code,
    notes: ticket.notes,
    customerId: customer_id,
    discountAmount: ticket.discount_amount,
    tableId: ticket.table_id,
    createdBy: ticket.created_by,
    assignedTo: ticket.assigned_to,
    locationId: ticket.location_id,
    billPrintCount: ticket.bill_print_count,
    items: await withCatalogFacts(ticket.items.map(toCartLine)),
  })
  return { ...sale, selectedCustomer: await customerOf(ticket) }
}

export const createTicketActions = ({ get, replace }: Cart): TicketActions => ({
  async recallOrder(ticketId, mayTake = () => true, latest) {
    if (!useAuthStore.getState().user) return false
    try {
      const sale = await loadTicket(ticketId, latest)
      if (!mayTake()) return false
      if (typeof sale === 'string') {
        showAlert('Error', sale)
        return false
      }
      replace(sale)
      appEvents.emit('CART_CLEARED')
      return true
    } catch (error) {
      console.error('Error recalling order:', error)
      if (mayTake()) showAlert('Recall Failed', reasonOf(error, 'Could not recall the saved order.'))
      return false
    }
  },

  async prepareTicketForPayment(ticket) {
    const sale = saleOf(ticket)
    replace({ ...sale, ofOneCustomer: sale.items })
    const items = await withCatalogFacts(sale.items)
    const selectedCustomer = ticket.customerId ? await findAttachedCustomer(ticket.customerId) : null
    if (get().originalTicketSnapshot !== sale.originalTicketSnapshot) return items
    replace({ items, selectedCustomer })
    return get().items
  },

  async hideCurrentTicketFromOpenList() {
    const { currentTicketId } = get()
    if (currentTicketId) hideTicketFromOpenList(currentTicketId)
  },

  async completeCurrentTicket(paymentId) {
    const { currentTicketId } = get()
    if (!currentTicketId) return
    replace(noTicket)
    await completeTicketPayment(currentTicketId, paymentId)
  },
})
