import { createStore } from 'zustand/vanilla'

import { showAlert } from '@/services/platform/device/alert'
import { randomUUID } from '@/services/platform/device/random'
import { appEvents } from '@/services/platform/events'
import { useAuthStore } from '@/store/useAuthStore'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import { useLocationStore } from '@/store/useLocationStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'
import { useTeamStore } from '@/store/useTeamStore'
import type {
  CartContents,
  CartCustomer,
  CartDiscount,
  CartLine,
  CartLineModifier,
  PaymentContext,
} from '@/types/cart'
import type { CatalogItem, Discount, ItemVariation } from '@/types/catalog'
import { isEqualJson } from '@/utils/is-equal-json'
import { normalizeStockQuantity } from '@/utils/stock-quantity'

import { withDescendants } from '../pos-service/category-tree'
import { departmentIdOf } from '../shared/item-department'
import { clearCartCheckpoint } from './cart-checkpoint'
import * as rules from './cart-line'
import { discountAmountOf, noTaxes, subtotalOf, type TaxRules, totalsOf, withoutTaxes } from './cart-totals'
import { createTicketActions, noTicket, type TicketActions } from './cart-ticket'
import { forgetPaymentContexts } from './saved-payment-context'
import { getAvailableStock, isTrackedVariation } from './line-stock'

export const CART_CLEARED_EVENT = 'CART_CLEARED'

interface CartTotals {
  /** What `discountAmount` is worked out from whenever the lines change. */
  discount: CartDiscount | null
  /** To be collected: less all discounts, with additive taxes. */
  total: number
  /** Inclusive and additive taxes. */
  taxTotal: number
}

/** All that is in the cart, with what its totals come from. */
export interface SaleInProgress {
  sale: CartContents & CartTotals
  newTicketId: string | null
}

interface CartActions {
  /**
   * By default adds the item's default variation. False when refused: then `tell` was told why, by default in an alert.
   */
  addItem: (
    item: CatalogItem,
    variation?: ItemVariation | null,
    quantity?: number,
    modifiers?: CartLineModifier[],
    tell?: (title: string, message: string) => void,
  ) => boolean
  /** 0 removes the line. False when refused or when there is no such line; `tell` says when there is too little stock. */
  updateItemQuantity: (
    lineId: string,
    quantity: number,
    tell?: (title: string, message: string) => void,
  ) => boolean
  updateItemPrice: (lineId: string, customPrice: number) => void
  updateItemNote: (lineId: string, note: string) => void
  updateItemModifiers: (lineId: string, modifiers: CartLineModifier[]) => void
  applyItemDiscount: (lineId: string, discount: Pick<Discount, 'id' | 'name' | 'type' | 'amount'>) => void
  applyItemManualDiscount: (lineId: string, amount: number) => void
  removeItemDiscount: (lineId: string) => void
  /** Money, at most what the lines come to. */
  applyDiscount: (amount: number) => void
  /** A variable one comes with the value that was typed for it. */
  applyPresetDiscount: (discount: Pick<Discount, 'id' | 'name' | 'type' | 'amount'>) => void
  setSelectedCustomer: (customer: CartCustomer | null) => void
  clearCart: () => void
  /**
   * Ends the sale, and begins the same customer's next with these lines. The discount stays if the ended sale had none:
   * then it was given on these. By default, the ended sale is all that is in the cart.
   */
  startOverWith: (lines: CartLine[], ended?: Pick<PaymentContext, 'discount'>) => void
  getTaxRules: () => TaxRules
  setTaxRules: (taxRules: TaxRules) => void
  /** The id for the ticket that this sale may be saved as. The next sale has another. */
  getNewTicketId: () => string
  getSaleInProgress: () => SaleInProgress
  /** Replaces all that is in the cart. */
  goOnWith: (left: SaleInProgress) => void
}

export type POSCart = CartContents & CartTotals & CartActions & TicketActions

const emptySale = {
  items: [],
  discountAmount: 0,
  selectedCustomer: null,
  customerNote: '',
  ofOneCustomer: null,
  ...noTicket,
} satisfies Omit<CartContents, 'paymentMethod'>

const moneyOff = (amount: number): CartDiscount | null => (amount > 0 ? { type: 'amount', amount } : null)

const mayExceedStock = () => useCheckoutSettingsStore.getState().allowOutOfStockSales

function stockTextOf(name: string, available: number): string {
  const units = available === 1 ? 'unit is' : 'units are'
  return available > 0 ? `Only ${available} ${units} available for ${name}.` : `${name} is out of stock.`
}

const defaultVariationOf = ({ variations = [] }: CatalogItem) =>
  variations.find((variation) => variation.is_default) ?? variations[0]

/** The sale in progress. Every operation works on the cart as it is at that moment, however fast the taps come. */
export function createCart() {
  return createStore<POSCart>()((set, get) => {
    let taxRules = noTaxes
    let newTicketId: string | null = null

    function totalsFor(items: CartLine[], discount: CartDiscount | null) {
      const discountAmount = discountAmountOf(items, discount)
      return { discount, discountAmount, ...totalsOf(items, discountAmount, taxRules) }
    }

    const change = (items: CartLine[], discount = get().discount) => set(totalsFor(items, discount))

    function replace(changes: Partial<CartContents>) {
      const { items = get().items, discountAmount } = changes
      const discount = discountAmount === undefined ? get().discount : moneyOff(discountAmount)
      newTicketId = null
      set({ ...changes, ...totalsFor(items, discount) })
    }

    const changeLine = (lineId: string, edit: (line: CartLine) => CartLine) => {
      const { items } = get()
      if (items.some(({ id }) => id === lineId))
        change(items.map((line) => (line.id === lineId ? edit(line) : line)))
    }

    /** False for a line that was rung up after the ticket was loaded. */
    const isOnTicket = ({ ticketLine }: CartLine) => {
      const { currentTicketId, originalTicketSnapshot } = get()
      return currentTicketId !== null && (ticketLine !== undefined || originalTicketSnapshot.length === 0)
    }

    function removeLine(line: CartLine): boolean {
      const { currentTicketId, items } = get()
      if (isOnTicket(line) && !useTeamStore.getState().canDeleteTicketItems()) {
        const message = 'Your assigned role does not allow removing items from an existing ticket.'
        showAlert('Permission required', message)
        return false
      }
      // The cart is empty now: the next order is another customer's, without the name and discount of this one.
      if (items.length === 1 && !currentTicketId) {
        replace(emptySale)
        return true
      }
      const [first, ...others] = items.filter(({ id }) => id !== line.id)
      // A line is taken off a ticket, and the rest is paid: the backend must hear of the removed line, or a new ticket
      // would be made for it. So the first remaining line remembers it.
      const takenOff = [first?.takenOff, line.takenOff, line.ticketLine].flatMap((lines) => lines ?? [])
      change(first ? [takenOff.length > 0 ? { ...first, takenOff } : first, ...others] : [])
      return true
    }

    return {
      ...emptySale,
      paymentMethod: 'Mobile Money',
      discount: null,
      total: 0,
      taxTotal: 0,
      ...createTicketActions({ get, replace }),
      getNewTicketId: () => (newTicketId ??= randomUUID()),
      getSaleInProgress: () => ({ sale: get(), newTicketId }),
      goOnWith({ sale, newTicketId: id }) {
        newTicketId = id
        set(sale)
        get().setTaxRules(taxRules)
      },

      addItem(item, chosenVariation, wantedQuantity = 1, modifiers = [], tell = showAlert) {
        const variation = chosenVariation ?? defaultVariationOf(item)
        if (!variation) {
          console.error(`Cannot add item ${item.id} - No variation provided and no default variation found.`)
          tell('Error', `Could not add ${item.name}. Variation details missing.`)
          return false
        }
        const quantity = normalizeStockQuantity(wantedQuantity)
        if (quantity === 0) return false

        const { items, currentTicketId: ticketId } = get()
        const inCart = rules.findLineFor(items, variation, modifiers)
        const available = getAvailableStock(item, variation)
        const wanted = normalizeStockQuantity(inCart?.quantity) + quantity
        if (wanted > available && isTrackedVariation(item, variation) && !mayExceedStock()) {
          tell('Insufficient stock', stockTextOf(item.name, available))
          return false
        }

        if (inCart) {
          changeLine(inCart.id, (line) => rules.repriced({ ...line, quantity: line.quantity + quantity }))
        } else {
          const { activeDepartments, activeCategories } = usePOSDataStore.getState()
          const ofCategory = (id: string) =>
            withDescendants(activeCategories).find((category) => category.id === id)?.department_id
          const made = { ...item, department_id: departmentIdOf(item, ofCategory) }
          const line = rules.newLine({ item: made, variation, quantity, modifiers }, items, activeDepartments)
          change([...items, ticketId ? { ...line, ticketId } : line])
        }
        return true
      },

      updateItemQuantity(lineId, quantity, tell = showAlert) {
        const line = get().items.find(({ id }) => id === lineId)
        if (!line) return false
        if (quantity <= 0) return removeLine(line)
        const available = normalizeStockQuantity(line.variationInfo?.stock_quantity ?? line.stock_quantity)
        // A loaded ticket may have more than is in stock by now. Lowering its quantity is always allowed.
        const isTooMuch = quantity > line.quantity && normalizeStockQuantity(quantity) > available
        if (line.track_stock && isTooMuch && !mayExceedStock()) {
          tell('Insufficient stock', stockTextOf(line.name, available))
          return false
        }
        changeLine(lineId, (old) => rules.repriced({ ...old, quantity }))
        return true
      },

      updateItemPrice: (lineId, customPrice) =>
        changeLine(lineId, (line) => rules.repriced({ ...line, customPrice })),
      updateItemNote: (lineId, note) => changeLine(lineId, (line) => ({ ...line, note })),
      updateItemModifiers: (lineId, modifiers) =>
        changeLine(lineId, (line) => rules.withModifiers(line, modifiers)),
      applyItemDiscount: (lineId, discount) =>
        changeLine(lineId, (line) => rules.withDiscount(line, discount)),
      applyItemManualDiscount: (lineId, amount) =>
        changeLine(lineId, (line) => rules.withManualDiscount(line, amount)),
      removeItemDiscount: (lineId) => changeLine(lineId, rules.withoutDiscount),
      applyDiscount: (amount) => change(get().items, moneyOff(Math.min(amount, subtotalOf(get().items)))),
      applyPresetDiscount: ({ id, name, type, amount }) => change(get().items, { id, name, type, amount }),
      setSelectedCustomer: (selectedCustomer) => set({ selectedCustomer }),

      clearCart() {
        const { ctx, setAside } = useSplitPaymentStore.getState()
        // Only this sale's split payment ends: guests of a ticket may be paying in parts while the next sale is in the
        // cart.
        const [charged, inCart] = [ctx?.cartItems ?? [], get().items]
        const isOfCart =
          rules.saleIdOf(charged) === rules.saleIdOf(inCart) || rules.shareALine(charged, inCart)
        replace(emptySale)
        if (isOfCart) setAside()
        const { user } = useAuthStore.getState()
        clearCartCheckpoint(user?.id, useLocationStore.getState().currentLocation?.id)
        forgetPaymentContexts()
        appEvents.emit(CART_CLEARED_EVENT)
      },

      startOverWith(lines, ended = { discount: get().discountAmount }) {
        const { selectedCustomer, discount } = get()
        get().clearCart()
        if (lines.length === 0) return
        set({ selectedCustomer })
        change(lines, ended.discount ? null : discount)
      },

      getTaxRules: () => taxRules,
      setTaxRules(newRules) {
        taxRules = newRules
        const { items, discount } = get()
        const taxed = totalsFor(items.map(withoutTaxes), discount)
        const isSame = taxed.items.every((line, index) =>
          isEqualJson(line.taxDetails, items[index]?.taxDetails),
        )
        // A payment under way compares the list of lines: it would take a new list for another sale.
        if (!isSame) set(taxed)
      },
    }
  })
}

export type CartStore = ReturnType<typeof createCart>
