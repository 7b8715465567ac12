/*
 * Turns stored modifiers of unknown shape into typed entries, and an entry into the label that
 * people read. Entries without a name are dropped.
 */
import type { PaymentItemModifier } from '@/types/transaction'
import { parseJsonList } from '@/utils/json'

function toModifiers(entry: unknown): PaymentItemModifier[] {
  // Object(null) is an empty object, so a null entry has no name and is dropped instead of
  // throwing.
  const { option_id, group_id, group_name, type, name, price, quantity } = Object(entry) as Record<
    string,
    unknown
  >
  if (!name) return []
  // Number(null) would be 0. NaN makes a missing quantity undefined, which formatModifierLabel
  // reads as 1.
  const count = Number(quantity ?? NaN)
  return [
    {
      option_id: String(option_id ?? ''),
      group_id: String(group_id ?? ''),
      group_name: group_name ? String(group_name) : undefined,
      type: type === 'modifier' || type === 'addon' ? type : undefined,
      name: String(name),
      price: Number(price ?? 0),
      quantity: Number.isFinite(count) ? count : undefined,
    },
  ]
}

/** Takes the backend's list, the device's JSON text, and its own answer. */
export const parsePaymentItemModifiers = (stored: unknown): PaymentItemModifier[] =>
  (Array.isArray(stored) ? stored : parseJsonList(stored)).flatMap(toModifiers)

export function formatModifierLabel(
  { type, quantity = 1, name, price }: PaymentItemModifier,
  formatMoney: (amount: number) => string,
): string {
  const sign = type === 'modifier' ? '− ' : '+ '
  // A price that is no number is NaN, which is not above 0, so the label leaves it out.
  return `${sign}${quantity > 1 ? `${quantity}x ` : ''}${name}${price > 0 ? ` (${formatMoney(price)})` : ''}`
}
