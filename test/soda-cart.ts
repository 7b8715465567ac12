import { act } from '@testing-library/react-native'

import { findHandOver } from '@/services/app/checkout/stored-hand-over'
import type { CartStore } from '@/services/domain/cart/cart-store'
import type { CartLine } from '@/types/cart'

import { aSoda, sodas, stockOnBackend, stockOnDevice } from './soda'

/** The lines of a sale of sodas, of which the backend and the device have ten. */
export async function stockedLines(owner: string, quantity = 2) {
  const soda = aSoda(owner)
  await stockOnBackend(soda)
  await stockOnDevice(soda)
  return [{ id: 'line', ...sodas(soda, quantity) } as unknown as CartLine]
}

/** Lines and total stay as they are: without this, the shop's taxes change them as soon as they are read. */
export const ringUp = (cart: CartStore, items: CartLine[], total: number, more = {}) =>
  act(() => cart.setState({ items, total, setTaxRules: () => undefined, ...more }))

/** What the success screen was opened with. */
export const handedOver = ({ replace }: { replace: jest.Mock }) =>
  findHandOver(replace.mock.calls[0]?.[0].params.id)?.params
