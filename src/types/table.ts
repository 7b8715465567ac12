import type { Database } from './database'
import type { TicketWithItems } from './ticket'

type Rows = Database['public']['Tables']

/** An area of a venue: a hall, a terrace. */
export type Floor = Rows['pos_floors']['Row']

export interface FloorWithCount extends Floor {
  tableCount: number
}

/** "inactive" is out of service, but still listed. A deleted table has `is_active` false. */
export type ManualTableStatus = 'available' | 'reserved' | 'inactive'

/** "occupied" is never stored. A table is occupied while it has an open ticket. */
export type TableStatus = ManualTableStatus | 'occupied'

export type TableShape = 'square' | 'round' | 'rectangle'

/** Status and shape may be any text, since other apps write them too. */
export type Table = Rows['pos_tables']['Row']

export interface TableWithStatus extends Table {
  /** The newest ticket. */
  openTicketId: string | null
  /** The names of all its tickets. */
  openTicketName: string | null
  /** The stored totals of all its tickets. After a merge or split they lack additive taxes. */
  openTicketTotal: number | null
  /** Newest first. Two registers may each have opened one. */
  openTickets: TicketWithItems[]
}

export interface FloorInput {
  /** Made beforehand, so that a second try adds no second floor. */
  id?: string
  name: string
  description?: string | null
  sort_order?: number
}

export interface TableInput {
  /** Made beforehand, so that a second try adds no second table. */
  id?: string
  name: string
  floor_id?: string | null
  seats?: number
  status?: ManualTableStatus
  shape?: string
  sort_order?: number
}
