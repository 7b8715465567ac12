import type { Database } from './database'

type Row<Table extends keyof Database['public']['Tables']> = Database['public']['Tables'][Table]['Row']

/** Always has these fields. The others depend on the source. */
type With<Whole, Sure extends keyof Whole> = Pick<Whole, Sure> & Partial<Omit<Whole, Sure>>

export interface TeamMemberSummary {
  id: string
  preferred_name: string
  last_name: string | null
  job_role: { id: string | null; name: string | null } | null
}

export interface PaymentItemModifier {
  option_id: string
  group_id: string
  group_name?: string
  /** An add-on has a price. A modifier changes the item. */
  type?: 'addon' | 'modifier'
  name: string
  price: number
  quantity?: number
}

export interface TransactionLine extends With<
  Omit<Row<'payment_items'>, 'modifiers' | 'payment_id'>,
  'id' | 'quantity' | 'price_per_unit' | 'total_price'
> {
  /** Read them with `parsePaymentItemModifiers`. */
  modifiers?: unknown
  itemName?: string | null
  variationName?: string | null
  itemImage?: string | null
  itemTileColor?: string | null
}

export type TransactionPart = Partial<Row<'payment_parts'>> & { method?: string | null }

/** A payment in the history. `isLocalPaymentId` tells from its id whether it is on this device or the backend. */
export interface TransactionRecord extends With<
  Row<'payments'>,
  'id' | 'reference' | 'amount' | 'api_source' | 'created_at'
> {
  items: TransactionLine[]
  customer?: Pick<Row<'customers'>, 'id' | 'first_name' | 'last_name' | 'email' | 'phone_number'> | null
  receipts?: Partial<Row<'receipts'>>[]
  parts?: TransactionPart[]
  teamMember?: TeamMemberSummary | null
  /** Only on a payment from this device. */
  sync_status?: string
  change_given?: number | null
  amount_paid?: number | null
}

/** Whose sales, and where. Null is everybody or everywhere. */
export interface TransactionScope {
  teamMemberId: string | null
  locationId: string | null
}
