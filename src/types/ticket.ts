import type { CartLineModifier } from './cart'
import type { Database } from './database'
import type { SyncStatus } from './sync'

/** "void" is accepted too, and stored as "voided". */
export type TicketStatus = 'active' | 'scheduled' | 'completed' | 'voided' | 'void'

/** "completed": the kitchen has served the line. */
export type TicketLineStatus = 'pending' | 'completed'

/** A ticket as registers use it. The backend also stores which tickets and payments belong together. */
export type TicketRecord = Omit<
  Database['public']['Tables']['saved_orders']['Row'],
  'merged_into' | 'continues' | 'paid_by' | 'paid_again_by' | 'part_paid'
>

export interface TicketNames {
  customer_name: string | null
  customer_phone: string | null
  customer_email: string | null
  created_by_name: string | null
  assigned_to_name: string | null
  completed_by_name: string | null
  voided_by_name?: string | null
}

/** A ticket with the names that lists show, without its lines. */
export interface Ticket extends TicketRecord, TicketNames {
  /** What a split payment that is not finished has paid so far. Only from the backend. */
  part_paid?: number | null
  /** Only on a ticket that was made or changed on this device. */
  sync_status?: SyncStatus
  /** Only on a copy of the backend's ticket. */
  cached_at?: string
}

export interface TicketLine {
  id: string
  /** Null once the catalog has lost the item. */
  item_id: string | null
  variation_id: string | null
  /** For display: "Soda (Large)". */
  item_name: string
  variation_name: string | null
  quantity: number
  /** The catalog's price, without options. */
  price_per_unit: number
  /** With options, a custom price and the line's discount. */
  total_price: number
  status: TicketLineStatus
  note: string | null
  modifiers: CartLineModifier[]
  /** True when the latest update or a merge has added the line. */
  is_new: boolean
  /** For a line that was split off another one, that one's id. */
  origin_id?: string | null
  /** Where it was ordered: its ticket may have moved since. */
  location_id?: string | null
  departmentId: string | null
  departmentName: string | null
}

export interface TicketWithItems extends Ticket {
  items: TicketLine[]
  /** Lines, not units. */
  itemCount: number
  /** How old the ticket was when it was read: "45m". */
  formattedTime: string
}

/** The lists of one member and of a search have no lines. */
export type ListedTicket = Ticket & { items?: TicketLine[]; itemCount?: number }

/** A line to be stored. A cart's line and a ticket's line both fit. */
export interface TicketLineInput {
  id?: string | null
  item_id?: string | null
  variation_id?: string | null
  quantity: number
  price_per_unit?: number | null
  price?: number | null
  total_price?: number | null
  totalPrice?: number | null
  status?: string | null
  note?: string | null
  /** A list, or its JSON text. */
  modifiers?: unknown
  is_new?: boolean | number | null
  origin_id?: string | null
  location_id?: string | null
  item_name?: string | null
  name?: string | null
  variation_name?: string | null
  variationInfo?: { name?: string | null } | null
  department_id?: string | null
  departmentId?: string | null
  department_name?: string | null
  departmentName?: string | null
}

export interface TicketSaveInput {
  id: string
  /** The business owner's account. */
  userId: string
  customerId?: string | null
  status?: TicketStatus
  notes?: string | null
  totalAmount: number
  discountAmount?: number | null
  ticketName?: string | null
  ticketCode?: string | null
  ticketSource?: string | null
  assignedTo?: string | null
  createdBy?: string | null
  completedBy?: string | null
  completedAt?: string | null
  voidReasonCode?: string | null
  voidReasonNote?: string | null
  voidedBy?: string | null
  voidedAt?: string | null
  locationId?: string | null
  tableId?: string | null
  /** The approval to change a ticket whose bill was printed. */
  actionAuthorizationId?: string | null
  createdAt?: string
  updatedAt?: string
  items: readonly TicketLineInput[]
  /** The ticket as it was loaded. Only what differs from it is changed. Without it, this device's copy is used. */
  loaded?: LoadedTicket
  /** The id of this save. It stays the same when the save is sent again. */
  changeId?: string
}

/** A ticket as a register has loaded it, with the fields that a save may change. A new ticket has none yet. */
export interface LoadedTicket {
  fields: Partial<TicketRecord> | null
  items: readonly TicketLineInput[]
}

/** A line as it is stored. On the device `modifiers` is JSON text, `is_new` is 0 or 1, and the line has its names. */
export interface TicketLineRow extends Omit<
  Database['public']['Tables']['saved_order_items']['Row'],
  'line_no' | 'is_new' | 'user_id' | 'origin_id'
> {
  is_new: boolean | number
  origin_id?: string | null
  item_name?: string | null
  variation_name?: string | null
  department_id?: string | null
  department_name?: string | null
}

/** A ticket and all its lines, as they are stored. */
export interface TicketBundle {
  ticket: TicketRecord & { sync_status?: SyncStatus }
  items: TicketLineRow[]
}

export interface TicketListFilter {
  /** Without it, the current location. */
  locationId?: string | null
  status?: TicketStatus
  assignedTo?: string | null
  createdBy?: string | null
  /** Of `created_at`; both bounds are inclusive. */
  dateFrom?: string | null
  dateTo?: string | null
  searchQuery?: string | null
}

/** Which copies on the device one of the backend's lists replaces. */
export interface TicketCacheScope extends TicketListFilter {
  userId?: string | null
}

export interface TicketCounts {
  active: number
  completed: number
  scheduled: number
  total: number
}

export interface TicketVoidDetails {
  voidReasonCode?: string | null
  voidReasonNote?: string | null
  voidedBy?: string | null
}

export interface TicketTransferRequest {
  ticketIds: readonly string[]
  toMemberId: string | null | undefined
  assignedBy?: string | null
  fromMemberId?: string | null
  notes?: string | null
}

export interface TicketTransferResult {
  transferred: string[]
  failed: string[]
}

export interface MergeTicketsInput {
  targetId: string
  sourceId: string
  voidedBy?: string | null
}

export interface MergeTicketsResult {
  target: TicketBundle
  source: TicketBundle
}

/** How many units of a line to move. Without an `id` the line is found by item, variation and note. */
export type TicketSplitMove = {
  id?: string | null
  item_id?: string | null
  variation_id?: string | null
  note?: string | null
  quantity: number
}

export interface SplitTicketInput {
  ticketId: string
  /** Made once for the split and sent with every try, so that the ticket is split only once. */
  newTicketId: string
  moves: readonly TicketSplitMove[]
  newTicketName?: string | null
  createdBy?: string | null
}

export interface SplitTicketResult {
  source: TicketBundle
  newTicket: TicketBundle
}

/** The backend's answer to a change of a ticket. */
export interface TicketAnswer extends TicketBundle {
  /** The open ticket that now has the lines, because this one was closed or merged elsewhere. */
  moved_to?: TicketBundle | null
  /** Another payment came first. The customer gets this one back. */
  paid_twice?: boolean
}

/** A change of tickets on this device that waits to be sent. */
export interface TicketStructureOp {
  id: string
  op_type: string
  /** JSON */
  payload: string
  /** JSON list */
  ticket_ids: string
  created_at: string
  /** How often the backend has refused it. */
  refusals: number
}
