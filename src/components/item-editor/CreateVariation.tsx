/*
 * Takes the name, price and stock of a new variation and hands them to an open item form, without
 * storing anything itself. The sheet gets a save function that checks the typed strings, builds a
 * draft from them and offers it as an event. A refusal shows an alert and yields false.
 */
import { useForm } from 'react-hook-form'

import { findStockProblem } from '@/components/stock/stock-adjustment'
import { AmountField, FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import { Label } from '@/components/ui/Label'
import { handleBack } from '@/services/domain/app-functions'
import { showAlert } from '@/services/platform/device/alert'
import { appEvents } from '@/services/platform/events'
import { useCurrencyCode } from '@/store/useAppStore'
import { parseAmount } from '@/utils/amount'

import { newVariationDraft } from './variation/variation-draft'
import { filterCents, filterDigits } from './variation/variation-form'

const BLANK = { name: '', price: '', stock: '' }

/**
 * Gives back false so that a check can alert and end the save in one `return`.
 */
function refuse(message: string) {
  showAlert('Error', message)
  return false
}

function announce(values: typeof BLANK) {
  const name = values.name.trim()
  // Where no amount can be read, 0 stands in, and the price check below refuses it just like a
  // typed 0.
  const price = parseAmount(values.price) ?? 0
  if (!name) return refuse('Please enter a variation name')
  if (price <= 0) return refuse('Please enter a valid price')
  // An empty stock field becomes 0, since `Number('')` is 0.
  const variation = newVariationDraft({ name, price, stock_quantity: Number(values.stock) })
  // The variation names no item: only an open form knows which one is meant.
  return (
    appEvents.offer('VARIATION_CREATED_EVENT', variation) ||
    refuse('No item is open. Open the item, and add the variation there.')
  )
}

/** The short form of a new variation: name, price and stock. */
export function CreateVariation() {
  const form = useForm({ defaultValues: BLANK })
  const { control } = form
  const currency = useCurrencyCode()
  return (
    <FormSheet
      form={form}
      frame="screen"
      title="Add Variation"
      saveLabel="Add Variation"
      onSave={announce}
      onClose={handleBack}
    >
      <FormField control={control} name="name" label="Variation name" />
      <AmountField
        control={control}
        name="price"
        label={`Price (${currency})`}
        filter={filterCents}
        isChecked={false}
        isMoney
      />
      <Label kind="caption" tone="muted">
        {"Note: Stock quantities from all variations are summed to calculate the item's total stock."}
      </Label>
      <FormField
        control={control}
        name="stock"
        label="Stock quantity"
        keyboardType="number-pad"
        filter={filterDigits}
        rules={{ validate: (typed) => findStockProblem(Number(typed)) ?? true }}
      />
    </FormSheet>
  )
}
