import type { Answer as Answered } from '../answer-orders'

// What the conductor of a day and its register tell each other

export interface Dish {
  id: string
  variationId: string
  name: string
  price: number
  /** On which items each is charged. */
  taxes: ('VAT' | 'Levy')[]
}

export interface NewLine {
  dish: string
  quantity: number
  /** Taken off the line. */
  discount?: number
}

export interface Sale {
  customerId: string
  lines: NewLine[]
  /** Taken off the whole. */
  discount: number
}

export type ByHand = 'Cash' | 'Cheque' | 'NMB' | 'Complimentary'

export type Order =
  | {
      do: 'open'
      email: string
      password: string
      locationId: string
      menu: Dish[]
      kenyanGatewayUrl: string
    }
  | { do: 'connect'; isOnline: boolean }
  | { do: 'sync' | 'look' | 'clear' | 'drop split' | 'close the sheet' | 'read stock' | 'read receipts' }
  | { do: 'ring up'; sale: Sale }
  | { do: 'split'; parts: number }
  | { do: 'split'; first: number }
  /** Takes money by hand; with `isLate`, in the moment in which the register hears of a phone that has paid. */
  | { do: 'take'; by: ByHand; isLate?: boolean }
  /** The same on the screen that records before it leads on. */
  | { do: 'tender'; isLate?: boolean }
  /** With `asksAgain`, even if the phone still shows an earlier question. */
  | { do: 'ask phone'; gateway: 'snippe' | 'kenya'; phone: string; asksAgain?: boolean }
  /** The guest whose split waits. */
  | { do: 'come back'; customerId: string }
  /** Everybody who waits for a phone asks again. */
  | { do: 'wait'; minutes?: number }

export interface Seen {
  lines: { dish: string; quantity: number }[]
  /** Of the cart, or the next part of the split. */
  due: number
  /** Parts that are paid, and those to be paid. */
  split: [paid: number, of: number] | null
}

export type Answer = Answered & Seen
