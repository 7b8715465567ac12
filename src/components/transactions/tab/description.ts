import type { TransactionRecord } from '@/types/transaction'

export function getTransactionDescription({ items, product }: TransactionRecord): string {
  const [first] = items
  if (!first) return product || 'Sale'
  const quantity = first.quantity || 1
  if (items.length === 1 && quantity >= 1) {
    const name = first.itemName || 'Unknown Item'
    return quantity > 1 ? `${name} × ${quantity}` : name
  }
  const names = items.map((line) => line.itemName).filter(Boolean)
  return names.join(', ') || 'Multiple Items'
}
