import { useEffect, useEffectEvent, useState } from 'react'
import { useForm, useWatch } from 'react-hook-form'

import { useStockAdjustmentListener } from '@/components/stock/useStockAdjustmentListener'
import { usePreloadedUnits } from '@/hooks/queries/usePreloadedCatalog'
import { useRecipe, useRecipeLinks } from '@/hooks/queries/useRecipeLinks'
import { useProfile } from '@/hooks/useProfile'
import { appEvents } from '@/services/platform/events'
import type { CatalogItem, Category, Unit } from '@/types/catalog'
import type { StockAdjustment } from '@/types/stock'

import { useStockElsewhere } from '../useStockElsewhere'
import { useUnitTexts } from '../variation/UnitBox'
import {
  newVariationDraft,
  type VariationDraft,
  withChangeElsewhere,
  withStockAdjustment,
  withTracking,
} from '../variation/variation-draft'
import { findDefaultUnit } from './create/new-item'
import {
  findDefault,
  followVariations,
  isRestaurantType,
  type ItemFormKind,
  type ItemFormValues,
  variationsOf,
} from './item-form'
import { useCategoryOptions } from './useCategoryOptions'

export interface PassedLists {
  /** A tree. */
  passedCategories?: Category[]
  passedUnits?: Unit[]
}

interface ItemEditorOptions extends ItemFormKind, PassedLists {
  itemId: string
  initial: ItemFormValues
  /** What was entered before Android ended the app behind the camera. */
  entered?: ItemFormValues
  /** The item as it was when the form opened. None for a new one. */
  opened?: CatalogItem
}

export type ItemEditor = ReturnType<typeof useItemEditor>

/** The state of an item's form, which all its fields share. It stores nothing. */
export function useItemEditor(options: ItemEditorOptions) {
  const {
    itemId,
    initial,
    entered,
    opened,
    isCreating,
    isRoute,
    passedCategories,
    passedUnits = [],
  } = options
  const kind = { isCreating, isRoute }
  const form = useForm({ defaultValues: initial })
  const typed = useWatch({ control: form.control }) as ItemFormValues
  const isRestaurant = isRestaurantType(useProfile().profile?.business_type)
  const categories = useCategoryOptions(kind, passedCategories)
  const preloadedUnits = usePreloadedUnits().data
  const units = passedUnits.length > 0 ? passedUnits : preloadedUnits
  const links = useShownLinks(typed.variations, options)

  /** Adds the defaults, which come from lists that load late, and the variations as they would be saved. */
  function complete(entered: ItemFormValues): ItemFormValues {
    const categoryId =
      entered.categoryId ?? (isCreating && isRoute ? categories.options[0]?.id : null) ?? null
    const unitId = entered.unitId ?? (isCreating ? findDefaultUnit(units, isRoute)?.id : null) ?? null
    const filled = { ...entered, categoryId, unitId }
    return { ...filled, variations: variationsOf(filled, kind, links) }
  }
  const values = complete(typed)
  const unit = useUnitTexts(values.unitId, units.find(({ id }) => id === values.unitId) ?? {})

  function change(changes: Partial<ItemFormValues>) {
    for (const [name, value] of Object.entries(changes)) form.setValue(name as keyof ItemFormValues, value)
  }

  function changeVariations(edit: (shown: VariationDraft[]) => VariationDraft[]) {
    const now = complete(form.getValues())
    change(followVariations(now, now.variations, edit(now.variations), kind))
  }
  const changeVariation = (id: string, edit: (shown: VariationDraft) => VariationDraft) =>
    changeVariations((shown) => shown.map((one) => (one.id === id ? edit(one) : one)))

  const hasVariation = (id: string) => values.variations.some((one) => one.id === id)

  const actions = {
    addVariation: (added: VariationDraft) => changeVariations((shown) => [...shown, added]),
    updateVariation: (updated: VariationDraft) => changeVariation(updated.id, () => updated),
    removeVariation: (id: string) => changeVariations((shown) => shown.filter((one) => one.id !== id)),
    /** False if it is for another item. */
    adjustStock(adjustment: StockAdjustment): boolean {
      const { variationId, newQuantity } = adjustment
      if (variationId === itemId) change({ stock: String(newQuantity) })
      else if (hasVariation(variationId)) {
        changeVariation(variationId, (shown) => withTracking(withStockAdjustment(shown, adjustment), true))
      } else return false
      return true
    },
  }

  const goOn = useEffectEvent(() => entered && change(entered))
  useEffect(() => void goOn(), [])

  useStockElsewhere(itemId, form.control, (changeOf) => {
    const { variations } = form.getValues()
    change({ variations: variations.map((one) => withChangeElsewhere(one, changeOf(one.id))) })
  })

  // The routes for units, stock and variations announce their results. Those for other items are ignored.
  useStockAdjustmentListener(actions.adjustStock)
  const onUnit = useEffectEvent(({ id }: Unit) => change({ unitId: id }))
  const onAdded = useEffectEvent((added: VariationDraft) => {
    const isOfAnother = !isCreating && Boolean(added.item_id) && added.item_id !== itemId
    return !isOfAnother && actions.addVariation(added)
  })
  const onUpdated = useEffectEvent(
    (updated: VariationDraft) => hasVariation(updated.id) && actions.updateVariation(updated),
  )
  const onRemoved = useEffectEvent((id: string) => hasVariation(id) && actions.removeVariation(id))
  useEffect(() => appEvents.on('UNIT_SELECTED_EVENT', (chosen) => onUnit(chosen)), [])
  useEffect(() => {
    if (!isRoute) return
    const stops = [
      appEvents.on('VARIATION_CREATED_EVENT', (added) => onAdded(added)),
      appEvents.on('VARIATION_UPDATED_EVENT', (updated) => onUpdated(updated)),
      appEvents.on('VARIATION_DELETED_EVENT', (id) => onRemoved(id)),
    ]
    return () => stops.forEach((stop) => stop())
  }, [isRoute])

  return {
    itemId,
    opened,
    isCreating,
    isRoute,
    isRestaurant,
    form,
    values,
    categories,
    units,
    unit,
    links,
    complete,
    change,
    ...actions,
  }
}

/** The recipes that the form shows for the default variation; null where it shows or knows none. */
function useShownLinks(variations: VariationDraft[], { isRoute, opened }: ItemEditorOptions) {
  const [none] = useState(newVariationDraft)
  const lead = (!isRoute && variations.length === 1 && findDefault(variations)) || none
  const links = useRecipeLinks(lead)
  const hasNoneStored = links?.length === 0 && !lead.isNew && !lead.recipesBefore
  const recipe = useRecipe(hasNoneStored ? opened?.recipe_id : null)
  if (isRoute) return null
  return recipe ? [{ recipe, quantity: 1 }] : links
}
