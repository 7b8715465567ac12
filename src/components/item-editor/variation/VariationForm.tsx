import { type ReactNode, useEffect } from 'react'
import { useForm, useWatch } from 'react-hook-form'

import { AmountField, FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import { ScanTarget } from '@/components/ui/form/ScanTarget'
import { TextField } from '@/components/ui/form/TextField'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { usePreloadedUnits } from '@/hooks/queries/usePreloadedCatalog'
import { useRecipeLinks } from '@/hooks/queries/useRecipeLinks'
import { calculateRecipeCostEstimate } from '@/services/domain/pos-service/recipe-cost'
import { showAlert } from '@/services/platform/device/alert'
import { appEvents } from '@/services/platform/events'
import { parseAmount } from '@/utils/amount'
import { keepDecimal } from '@/utils/typed-decimal'

import { announceScan } from '../barcode-scans'
import { RecipeManagementSection } from '../RecipeManagementSection'
import { Pair } from './Pair'
import { BarcodeField, NameField } from './scan-fields'
import { StockRows } from './StockRows'
import { type UnitTexts, UnitBox, useUnitTexts } from './UnitBox'
import type { RecipeCosting, VariationDraft } from './variation-draft'
import {
  buildVariation,
  costingOf,
  EXPIRY_FIELD,
  filterCents,
  toVariationForm,
  type VariationFormValues,
} from './variation-form'

const TEXTS = {
  add: {
    title: 'Add variation',
    alert: 'Required Field',
    noName: 'Please enter a variation name',
    noPrice: 'Please enter a price',
  },
  edit: {
    title: 'Edit variation',
    alert: 'Error',
    noName: 'Variation name is required',
    noPrice: 'Please enter a valid price',
  },
}

interface VariationFormProps {
  mode: 'add' | 'edit'
  /** What the form starts from; it must stay the same while the form is open. */
  variation: VariationDraft
  /** Shown while the variation's unit is missing in the list. */
  fallbackUnit: UnitTexts
  onDone: (variation: VariationDraft) => void
  onClose: () => void
  /** Below the fields. */
  children?: ReactNode
}

/** The one form of a variation. It stores nothing: the item's form does, when that is saved. */
export function VariationForm(props: VariationFormProps) {
  const { mode, variation, fallbackUnit, onDone, onClose, children } = props
  const isAdding = mode === 'add'
  const texts = TEXTS[mode]
  const form = useForm({ defaultValues: { ...toVariationForm(variation), ...(isAdding && { price: '' }) } })
  const { control, setValue } = form
  const [name, price, unitId, touched] = useWatch({ control, name: ['name', 'price', 'unitId', 'costing'] })
  const units = usePreloadedUnits().data
  const unit = useUnitTexts(unitId, fallbackUnit)
  const links = useRecipeLinks(variation)
  const costing = costingOf(touched, links ?? [])
  const estimate = calculateRecipeCostEstimate(costing.selections).toFixed(2)
  const fill = useIsTablet()

  useEffect(
    () => appEvents.on('UNIT_SELECTED_EVENT', ({ id }) => setValue('unitId', id, { shouldDirty: true })),
    [setValue],
  )

  const setCosting = (next: RecipeCosting) => setValue('costing', next, { shouldDirty: true })

  function switchCosting(enabled: boolean) {
    if (!enabled) setValue('cost', estimate)
    setCosting({ enabled, selections: enabled ? (links ?? []) : [] })
  }

  function save(values: VariationFormValues) {
    if (parseAmount(values.price) !== null) return onDone(buildVariation(variation, values, links))
    showAlert(texts.alert, texts.noPrice)
    return false
  }

  const amount = { control, fill, isMoney: true, filter: isAdding ? filterCents : keepDecimal }
  const target = isAdding ? `add-variation-${variation.item_id}` : `edit-variation-${variation.id}`
  const costField = costing.enabled ? (
    <TextField label="Cost (auto)" value={estimate} editable={false} fill={fill} />
  ) : (
    <AmountField {...amount} name="cost" label="Cost" />
  )
  const priceField = <AmountField {...amount} name="price" label="Price" required isChecked={false} />
  const barcodeField = <BarcodeField form={form} target={target} fill={fill} />

  return (
    <FormSheet
      form={form}
      size="medium"
      title={texts.title}
      saveLabel="Done"
      cannotSave={(!name.trim() && texts.noName) || (!price.trim() && texts.noPrice)}
      onSave={save}
      onClose={onClose}
    >
      <ScanTarget onScan={(barcode) => announceScan(barcode, target)}>
        <NameField form={form} target={isAdding ? `add-variation-auto-scanner-${variation.item_id}` : null} />
        <Pair>
          {costField}
          {isAdding ? priceField : barcodeField}
        </Pair>
        <RecipeManagementSection
          enabled={costing.enabled}
          onToggle={switchCosting}
          selectedRecipes={costing.selections}
          onSelectedRecipesChange={(selections) => setCosting({ enabled: true, selections })}
        />
        <FormField control={control} {...EXPIRY_FIELD} />
        <Pair>
          {isAdding ? barcodeField : priceField}
          <UnitBox
            units={units}
            unitId={unitId}
            name={unit.name || 'Per item'}
            fill={fill}
            onChange={(id) => setValue('unitId', id, { shouldDirty: true })}
          />
        </Pair>
        <StockRows
          form={form}
          isAdding={isAdding}
          variation={{ ...variation, name: name.trim() || 'New Variation' }}
          unit={unit}
        />
        {children}
      </ScanTarget>
    </FormSheet>
  )
}
