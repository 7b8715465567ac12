import type { TicketSplitMove } from '@/types/ticket'

// What a conductor and the registers of its evening tell each other

/** Comes with any dish. */
export const cheese = {
  option_id: 'cheese',
  group_id: 'extras',
  group_name: 'Extras',
  type: 'addon' as const,
  name: 'cheese',
  price: 200,
  quantity: 1,
}

const withCheese = ' with cheese'

export const plainDishOf = (dish: string) => dish.replace(withCheese, '')

export const dishOf = (menu: Dish[], itemId: string | null, modifiers: readonly unknown[] = []): string =>
  (menu.find(({ id }) => id === itemId)?.name ?? `unknown ${itemId}`) +
  (modifiers.length > 0 ? withCheese : '')

export interface Dish {
  id: string
  variationId: string
  name: string
  price: number
}

export interface Line {
  id: string
  /** With its option: "Chips with cheese". */
  dish: string
  quantity: number
  note: string
  total: number
  isServed: boolean
}

export interface SeenTicket {
  id: string
  name: string
  status: string
  total: number
  lines: Line[]
}

/** The ticket as it was loaded into the cart. */
export type Recalled = Pick<SeenTicket, 'name' | 'lines'>

export type NewLine = Pick<Line, 'dish' | 'quantity' | 'note'>

export type Order =
  | { do: 'open'; email: string; password: string; locationId: string; menu: Dish[] }
  | { do: 'connect'; isOnline: boolean }
  | { do: 'sync' }
  /** The open tickets, from the backend if it can be reached; with a glance, as the register has them. */
  | { do: 'look' | 'glance' }
  // At the cart
  | { do: 'recall'; ticketId: string }
  | { do: 'ring up'; lines: NewLine[] }
  | { do: 'change'; lineId: string; quantity?: number; note?: string }
  | { do: 'clear' }
  | { do: 'save'; name: string }
  | { do: 'pay'; clientTxnId: string }
  // At the list of tickets
  | { do: 'merge'; targetId: string; sourceId: string }
  | { do: 'split'; ticketId: string; newTicketId: string; newTicketName: string; moves: TicketSplitMove[] }
  | { do: 'void'; ticketId: string }
  | { do: 'serve'; lineId: string }
  | { do: 'assign'; ticketId: string; memberId: string }
  | { do: 'stock' }
