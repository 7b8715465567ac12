import { type ReactNode, useState } from 'react'

import { PressField } from '@/components/ui/form/Field'
import { AmountField } from '@/components/ui/form/FormField'
import { TextField } from '@/components/ui/form/TextField'
import { Column, Row } from '@/components/ui/layout'
import { UnitSelectionModal } from '@/components/units/UnitSelectionModal'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { calculateRecipeCostEstimate } from '@/services/domain/pos-service/recipe-cost'
import { keepDecimal } from '@/utils/typed-decimal'

import { RecipeManagementSection } from '../../RecipeManagementSection'
import { costingOf, filterCents } from '../../variation/variation-form'
import type { ItemEditor } from '../useItemEditor'

/** Side by side on a tablet, one below the other on a phone. */
export function Pair({ children }: { children: (fill: boolean) => ReactNode }) {
  return useIsTablet() ? <Row>{children(true)}</Row> : <Column>{children(false)}</Column>
}

/** Cost and price, and in a layer the recipes that the cost may follow. */
export function PriceFields({ editor }: { editor: ItemEditor }) {
  const { form, values, links, isCreating, isRoute, change } = editor
  const { control } = form
  const costing = costingOf(values.costing, links ?? [])
  const estimate = calculateRecipeCostEstimate(costing.selections).toFixed(2)
  const filterCost = isRoute ? keepDecimal : filterCents
  const filterPrice = isRoute && !isCreating ? keepDecimal : filterCents

  const switchCosting = (enabled: boolean) =>
    change({ cost: estimate, costing: { enabled, selections: enabled ? (links ?? []) : [] } })

  return (
    <>
      <Pair>
        {(fill) => (
          <>
            {costing.enabled ? (
              <TextField label="Cost (auto)" value={estimate} editable={false} fill={fill} />
            ) : (
              <AmountField control={control} name="cost" label="Cost" filter={filterCost} fill={fill} />
            )}
            <AmountField
              control={control}
              name="price"
              label="Price"
              required
              isChecked={false}
              filter={filterPrice}
              fill={fill}
            />
          </>
        )}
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
  const [isPicking, setPicking] = useState(false)
  return (
    <>
      <PressField
        label="Unit"
        text={unit.name}
        placeholder={isRoute && !isCreating ? 'Per Item' : 'Per item'}
        action="Change"
        fill={fill}
        onPress={() => setPicking(true)}
      />
      {isPicking && (
        <UnitSelectionModal
          visible
          units={units}
          selectedUnit={values.unitId ? { id: values.unitId } : null}
          onSelectUnit={({ id }) => change({ unitId: id })}
          onClose={() => setPicking(false)}
        />
      )}
    </>
  )
}
