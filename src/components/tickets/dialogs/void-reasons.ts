/** A merge voids its source with a code of its own, "merged", which nobody chooses. */
export const TICKET_VOID_REASONS = [
  { code: 'customer_cancelled', label: 'Customer cancelled' },
  { code: 'duplicate_ticket', label: 'Duplicate ticket' },
  { code: 'order_entered_incorrectly', label: 'Order entered incorrectly' },
  { code: 'item_unavailable', label: 'Item unavailable' },
  { code: 'payment_issue', label: 'Payment issue' },
  { code: 'test_training', label: 'Test or training ticket' },
  { code: 'other', label: 'Other' },
] as const

export type VoidReasonCode = (typeof TICKET_VOID_REASONS)[number]['code']

export interface VoidChoice {
  code: VoidReasonCode
  /** With "other", and only with it. */
  note?: string
}
