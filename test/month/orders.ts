import type { ChartPoint } from '@/types/report'

import type { Dish, Order as TillOrder } from '../till/orders'

// What the conductor of a month tells its registers, besides what a till is told

/** As a clock on the wall shows it, wherever the shop is. */
export interface WallTime {
  /** "2025-10-26" */
  date: string
  hour: number
  minute: number
}

export interface Ware extends Dish {
  /** What a unit cost the shop, in cents. */
  cost: number
}

export interface Member {
  id: string
  name: string
}

/** Both ends included. */
export interface Period {
  first: string
  last: string
  /** Chosen as "Today". */
  isToday?: boolean
  member?: Member
}

export type MonthOrder =
  /** Null is the time of the machine. */
  | { do: 'set the clock'; at: WallTime | null }
  | { do: 'clock in'; member: Member | null }
  | { do: 'save ticket'; name: string }
  | { do: 'recall'; ticketId: string }
  | { do: 'take in'; orderId: string }
  | { do: 'backdate'; reference: string; to: WallTime }
  /** What the owner sees who comes back to the report. */
  | { do: 'report'; period: Period; hasTotals: boolean }
  | { do: 'reconcile' }

export type Order = TillOrder | MonthOrder

export interface SeenReport {
  chart: ChartPoint[]
  /** All other figures, as they are exported: the rows of each section, by its name. */
  files: Record<'csv' | 'xlsx', Record<string, unknown[][]>>
}
