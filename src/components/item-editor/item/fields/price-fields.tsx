import { AmountField } from '@/components/ui/form/FormField'
import { TextField } from '@/components/ui/form/TextField'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { calculateRecipeCostEstimate } from '@/services/domain/pos-service/recipe-cost'
import { keepDecimal } from '@/utils/typed-decimal'

import { RecipeManagementSection } from '../../RecipeManagementSection'
import { Pair } from '../../variation/Pair'
import { UnitBox } from '../../variation/UnitBox'
import { costingOf, filterCents } from '../../variation/variation-form'
import type { ItemEditor } from '../useItemEditor'

/** Cost and price, and in a layer the recipes that the cost may follow. */
export function PriceFields({ editor }: { editor: ItemEditor }) {
  const { form, values, links, isCreating, isRoute, change } = editor
  const { control } = form
  const fill = useIsTablet()
  const costing = costingOf(values.costing, links ?? [])
  const estimate = calculateRecipeCostEstimate(costing.selections).toFixed(2)
  const filterCost = isRoute ? keepDecimal : filterCents
  const filterPrice = isRoute && !isCreating ? keepDecimal : filterCents

  const switchCosting = (enabled: boolean) =>
    change({ cost: estimate, costing: { enabled, selections: enabled ? (links ?? []) : [] } })

  return (
    <>
      <Pair>
        {costing.enabled ? (
          <TextField label="Cost (auto)" value={estimate} editable={false} fill={fill} />
        ) : (
          <AmountField control={control} name="cost" label="Cost" isMoney filter={filterCost} fill={fill} />
        )}
        <AmountField
          control={control}
          name="price"
          label="Price"
          required
          isChecked={false}
          isMoney
          filter={filterPrice}
          fill={fill}
        />
      </Pair>
      {!isRoute && (
        <RecipeManagementSection
          enabled={costing.enabled}
          onToggle={switchCosting}
          selectedRecipes={costing.selections}
          onSelectedRecipesChange={(selections) => change({ costing: { enabled: true, selections } })}
        />
      )}
    </>
  )
}

export function UnitField({ editor, fill }: { editor: ItemEditor; fill?: boolean }) {
  const { values, unit, units, isCreating, isRoute, change } = editor
  return (
    <UnitBox
      units={units}
      unitId={values.unitId}
      name={unit.name}
      placeholder={isRoute && !isCreating ? 'Per Item' : 'Per item'}
      fill={fill}
      onChange={(unitId) => change({ unitId })}
    />
  )
}
