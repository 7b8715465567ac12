import type { Question } from '@/components/ui/confirm'
import { isVariable } from '@/services/domain/discount-service/rules'
import type { Discount, DiscountType } from '@/types/catalog'
import { parseAmount } from '@/utils/amount'

export interface DiscountFormValues {
  name: string
  type: DiscountType
  /** As typed. */
  amount: string
  requires_passcode: boolean
  apply_after_tax: boolean
}

export const NEW_DISCOUNT: DiscountFormValues = {
  name: '',
  type: 'percentage',
  amount: '',
  requires_passcode: false,
  apply_after_tax: false,
}

export const UNSAVED_CHANGES: Question = {
  title: 'Unsaved changes',
  message: 'Do you want to resume editing or discard these changes?',
  cancelText: 'Resume',
  confirmText: 'Discard',
  isDestructive: false,
}

export const toDiscountForm = (discount: Discount): DiscountFormValues => ({
  name: discount.name,
  type: discount.type,
  amount: String(discount.amount ?? ''),
  requires_passcode: Boolean(discount.requires_passcode),
  apply_after_tax: Boolean(discount.apply_after_tax),
})

export const toDiscountRecord = (values: DiscountFormValues) => ({
  ...values,
  name: values.name.trim(),
  amount: parseAmount(values.amount),
})

/** Saved together: if a colleague changes the type meanwhile, 10 percent must not become an amount of 10. */
export function toTerms(values: DiscountFormValues) {
  const { type, amount, ...rest } = toDiscountRecord(values)
  return { ...rest, terms: { type, amount } }
}

export const fromTerms = ({ terms, ...rest }: Partial<ReturnType<typeof toTerms>>) => ({ ...rest, ...terms })

/** Whether a new discount has entries to lose. A chosen type alone does not count. */
export const hasEntries = (values: Partial<DiscountFormValues>): boolean =>
  Boolean(values.name?.trim() || values.amount?.trim() || values.requires_passcode || values.apply_after_tax)

/** Null when the value can be saved. `invalid` is the form's own wording. */
export function findAmountProblem(
  { type, amount }: Pick<DiscountFormValues, 'type' | 'amount'>,
  invalid: string,
): string | null {
  if (isVariable(type)) return null
  if (!amount.trim()) return 'Amount is required'
  const value = parseAmount(amount) ?? 0
  if (value <= 0) return invalid
  return type === 'percentage' && value > 100 ? 'A percentage cannot be more than 100' : null
}
