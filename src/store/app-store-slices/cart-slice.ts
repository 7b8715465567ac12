import type { StateCreator } from 'zustand'

interface CartItem {
  id: string
  price?: number | null
}

interface CartVariation {
  id: string
  name: string
  price: number
  stock_quantity?: number | null
}

export interface AppCartLine {
  item_id: string
  /** The item's own id for a line without a variation. */
  variation_id: string
  quantity: number
  price: number
  totalPrice: number
  variationInfo?: { id: string; name: string; price: number; stock_quantity: number }
}

/** Not the cart of the sale screen, which has a context of its own. */
export interface AppCart {
  items: AppCartLine[]
  customerId: string | null
  discountId: string | null
  notes: string
  paymentMethod: string
}

export interface CartSlice {
  cart: AppCart

  addToCart(item: CartItem, variation?: CartVariation | null, quantity?: number): void
  removeFromCart(itemId: string, variationId?: string | null): void
  updateCartItemQuantity(itemId: string, quantity: number, variationId?: string | null): void
  clearCart(): void
  setCustomer(customerId: string | null): void
  setDiscount(discountId: string | null): void
  setCartNotes(notes: string): void
  setPaymentMethod(paymentMethod: string): void
  getCartTotal(): number
  getCartItemCount(): number
}

const emptyCart: AppCart = {
  items: [],
  customerId: null,
  discountId: null,
  notes: '',
  paymentMethod: 'cash',
}

function newLine(item: CartItem, variation: CartVariation | null | undefined, quantity: number): AppCartLine {
  const price = variation?.price ?? item.price ?? 0
  return {
    ...item,
    item_id: item.id,
    variation_id: variation?.id ?? item.id,
    quantity,
    price,
    totalPrice: price * quantity,
    ...(variation && {
      variationInfo: {
        id: variation.id,
        name: variation.name,
        price: variation.price,
        stock_quantity: variation.stock_quantity ?? 0,
      },
    }),
  }
}

const isLineOf = (itemId: string, variationId?: string | null) => (line: AppCartLine) =>
  line.item_id === itemId && line.variation_id === (variationId ?? itemId)

export const createCartSlice: StateCreator<CartSlice> = (set, get) => {
  const update = (change: Partial<AppCart>) => set(({ cart }) => ({ cart: { ...cart, ...change } }))

  return {
    cart: emptyCart,

    addToCart: (item, variation, quantity = 1) => {
      const { items } = get().cart
      const added = newLine(item, variation, quantity)
      const inCart = items.find((line) => line.variation_id === added.variation_id)
      if (!inCart) return update({ items: [...items, added] })
      const total = inCart.quantity + quantity
      const grown = { ...inCart, quantity: total, totalPrice: total * (variation?.price ?? inCart.price) }
      update({ items: items.map((line) => (line === inCart ? grown : line)) })
    },
    removeFromCart: (itemId, variationId) => {
      const isRemoved = isLineOf(itemId, variationId)
      update({ items: get().cart.items.filter((line) => !isRemoved(line)) })
    },
    updateCartItemQuantity: (itemId, quantity, variationId) => {
      const isUpdated = isLineOf(itemId, variationId)
      update({
        items: get().cart.items.map((line) =>
          isUpdated(line) ? { ...line, quantity, totalPrice: quantity * line.price } : line,
        ),
      })
    },
    clearCart: () => set({ cart: emptyCart }),
    setCustomer: (customerId) => update({ customerId }),
    setDiscount: (discountId) => update({ discountId }),
    setCartNotes: (notes) => update({ notes }),
    setPaymentMethod: (paymentMethod) => update({ paymentMethod }),
    getCartTotal: () => get().cart.items.reduce((sum, line) => sum + line.totalPrice, 0),
    getCartItemCount: () => get().cart.items.reduce((sum, line) => sum + line.quantity, 0),
  }
}
