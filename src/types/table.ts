import type { Database } from './database'
import type { TicketWithItems } from './ticket'

type Rows = Database['public']['Tables']

/** An area of a venue: a hall, a terrace. */
export type Floor = Rows['pos_floors']['Row']

export interface FloorWithCount extends Floor {
  tableCount: number
}

/** "inactive" is out of service, and still listed; a deleted table has `is_active` false. */
export type ManualTableStatus = 'available' | 'reserved' | 'inactive'

/** "occupied" is never stored: it lasts as long as an open ticket names the table. */
export type TableStatus = ManualTableStatus | 'occupied'

export type TableShape = 'square' | 'round' | 'rectangle'

/** Status and shape are any text: other clients of the backend write them too. */
export type Table = Rows['pos_tables']['Row']

export interface TableWithStatus extends Table {
  /** The newest. */
  openTicketId: string | null
  /** Of all its tickets. */
  openTicketName: string | null
  /** Of all its tickets, as stored: after a merge or a split, without additive taxes. */
  openTicketTotal: number | null
  /** Newest first. Two registers may each have opened one. */
  openTickets: TicketWithItems[]
}

export interface FloorInput {
  /** Drawn beforehand, so that a second try stores no second floor. */
  id?: string
  name: string
  description?: string | null
  sort_order?: number
}

export interface TableInput {
  /** Drawn beforehand, so that a second try stores no second table. */
  id?: string
  name: string
  floor_id?: string | null
  seats?: number
  status?: ManualTableStatus
  shape?: string
  sort_order?: number
}
