import { kenyanProviderName } from '@/services/domain/payments/kenya/record-payment'

export interface ProviderChoice {
  paymentCategory: string
  providers: string[]
}

/** The step that the picker shows. None of them has the sale or its amount: the picker has those. */
export type PickerView =
  | { name: 'main' | 'split' | 'customSplit' | 'more' | 'creditSale' }
  | ({ name: 'provider' } & ProviderChoice)
  | ({ name: 'finalize'; paymentType: string } & ProviderChoice)
  | { name: 'mobileMoney'; provider: string; providers: string[] }

export const MAIN_LIST: PickerView = { name: 'main' }

export function viewBefore(view: PickerView): PickerView {
  if (view.name === 'customSplit') return { name: 'split' }
  if (view.name === 'finalize') return { ...view, name: 'provider' }
  return MAIN_LIST
}

/** `total` is the whole sale and `due` what is paid now, both as text. */
export function headerOf(
  view: PickerView,
  total: string,
  due: string,
): { title?: string; subtitle?: string } {
  switch (view.name) {
    case 'main':
      return {}
    case 'split':
      return { title: total }
    case 'customSplit':
      return { title: 'Custom split', subtitle: total }
    case 'more':
      return { title: 'More payment methods' }
    case 'creditSale':
      return { title: `Credit Sale - ${total}` }
    case 'provider':
      return { title: view.paymentCategory }
    case 'finalize':
      return { title: `${due} ${view.paymentType}` }
    case 'mobileMoney':
      return { title: `${due} - ${kenyanProviderName(view.provider)}` }
  }
}
