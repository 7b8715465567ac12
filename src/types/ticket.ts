import type { CartLineModifier } from './cart'
import type { Database } from './database'
import type { SyncStatus } from './sync'

/** "void" is accepted wherever a status is given, and is stored as "voided". */
export type TicketStatus = 'active' | 'scheduled' | 'completed' | 'voided' | 'void'

/** "completed": the kitchen has served the line. */
export type TicketLineStatus = 'pending' | 'completed'

/** A ticket as registers know it. The backend keeps beside it which tickets and payments belong together. */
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
  /** Taken for it by a split payment that is not finished. Only the backend tells. */
  part_paid?: number | null
  /** Only of a copy that was made or changed on this device. */
  sync_status?: SyncStatus
  /** Only of a ticket from the read cache. */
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
  /** As agreed: with options, a custom price and the line's discount. */
  total_price: number
  status: TicketLineStatus
  note: string | null
  modifiers: CartLineModifier[]
  /** New to the kitchen: added by the latest update, or moved in by a merge. */
  is_new: boolean
  /** Only of one that was split off another, that one's. */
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
  /** Its age when it was read: "45m". */
  formattedTime: string
}

/** The lists of a member and of a search come without lines. */
export type ListedTicket = Ticket & { items?: TicketLine[]; itemCount?: number }

/** A line to be stored. A cart's line and a ticket's line both fit as they are. */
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
  /** The event that allowed a change of a billed ticket. */
  actionAuthorizationId?: string | null
  createdAt?: string
  updatedAt?: string
  items: readonly TicketLineInput[]
  /** What the ticket was when it was taken up: only what differs is changed. Left out, it is what this device knows. */
  loaded?: LoadedTicket
  /** Of this save; the same when it is sent again. */
  changeId?: string
}

/** A ticket as a register has taken it up. Of its own fields those that a save may change; a new one has none yet. */
export interface LoadedTicket {
  fields: Partial<TicketRecord> | null
  items: readonly TicketLineInput[]
}

/** A line as it is stored. The device keeps `modifiers` as JSON text and `is_new` as 0 or 1, and alone has the names. */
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
  /** The current location when left out. */
  locationId?: string | null
  status?: TicketStatus
  assignedTo?: string | null
  createdBy?: string | null
  /** Of `created_at`; both bounds are inclusive. */
  dateFrom?: string | null
  dateTo?: string | null
  searchQuery?: string | null
}

/** The cached tickets that one list of the backend replaces. */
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

/** So many units of a line. Without an `id` the line is found by item, variation and note. */
export type TicketSplitMove = {
  id?: string | null
  item_id?: string | null
  variation_id?: string | null
  note?: string | null
  quantity: number
}

export interface SplitTicketInput {
  ticketId: string
  /** Drawn once for the action and given to every try of it: the ticket is then split only once. */
  newTicketId: string
  moves: readonly TicketSplitMove[]
  newTicketName?: string | null
  createdBy?: string | null
}

export interface SplitTicketResult {
  source: TicketBundle
  newTicket: TicketBundle
}

/** What the backend answers besides the ticket. */
export interface TicketAnswer extends TicketBundle {
  /** The open ticket that has the lines instead: this one was closed or merged elsewhere meanwhile. */
  moved_to?: TicketBundle | null
  /** Another payment came first, and this one is to be given back. */
  paid_twice?: boolean
}

/** Something that was done to tickets on this device. */
export interface TicketStructureOp {
  id: string
  op_type: string
  /** JSON */
  payload: string
  /** JSON list */
  ticket_ids: string
  created_at: string
  /** How often the backend has said no. */
  refusals: number
}
