/*
 * Lists the ingredients with their costs and stock, and opens the modals that create an ingredient
 * or adjust its stock. Both paths ask the permission guard before any state is set, so a refused
 * user stays on the list. Each modal is mounted only while its state is set, so it starts afresh
 * at the next opening.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useIngredients } from '@/hooks/queries/useIngredients'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type { Ingredient } from '@/services/domain/ingredient-service'

import { CreateRecipeModal } from './CreateRecipeModal'
import { getStockStatus } from './stock'
import { StockAdjustmentModal } from './StockAdjustmentModal'

export function RecipesTab() {
  const ingredients = useIngredients()
  const may = usePermissionGuard('inventory')
  const [isCreating, setCreating] = useState(false)
  // The ingredient as it was when its row was pressed. A later read of the list does not replace
  // it in the open modal.
  const [adjusted, setAdjusted] = useState<Ingredient | null>(null)
  // Shared by the header button and both empty states, so none of them gets round the guard.
  const create = () => may('create') && setCreating(true)
  // Spread into the empty list and the fruitless search, which differ in their texts alone. The
  // const assertion keeps the icon name a literal type instead of a plain string.
  const wayOn = { iconName: 'nutrition-outline', actionLabel: 'Create Ingredient', onAction: create } as const

  return (
    <>
      <QueryList
        query={ingredients}
        waitingText="Loading recipes..."
        keyOf={({ id }) => id}
        search={{
          placeholder: 'Search recipes...',
          // Only the name is searched, not the description or the unit.
          textsOf: ({ name }) => [name],
          noMatch: {
            ...wayOn,
            title: 'No Ingredients Found',
            subtitle:
              'No ingredients match your search criteria. Try adjusting your search or create a new ingredient.',
          },
        }}
        header={
          <Column padding="lg">
            <Button compact icon="add" label="Create Ingredient" onPress={create} />
          </Column>
        }
        empty={{
          ...wayOn,
          title: 'No Ingredients Yet',
          subtitle: 'Create your first ingredient to start tracking recipe costs and inventory.',
        }}
        renderRow={(ingredient) => (
          <RecipeRow ingredient={ingredient} onAdjust={() => may('update') && setAdjusted(ingredient)} />
        )}
      />
      {isCreating && <CreateRecipeModal onClose={() => setCreating(false)} />}
      {adjusted && <StockAdjustmentModal recipe={adjusted} onClose={() => setAdjusted(null)} />}
    </>
  )
}

/**
 * The row and its button both call onAdjust, so a press anywhere on the row leads to the same
 * guarded step.
 */
function RecipeRow({ ingredient, onAdjust }: { ingredient: Ingredient; onAdjust: () => unknown }) {
  const money = useCurrencyFormatter()
  const { name, cost, quantity, current_stock } = ingredient
  const unit = ingredient.unit?.abbreviation ?? ''
  // One status colours the stock figure, fills the badge and ends the accessibility label, so the
  // three agree.
  const status = getStockStatus(ingredient)
  const stock = `Stock: ${current_stock} ${unit}`
  // The cost is for the whole quantity, not for one unit: 25,000 for 20 lb reads as 1,250 per lb.
  // The current stock plays no part, so an adjustment leaves this price alone.
  const costs = `${money(cost)} · ${money(cost / quantity)} per ${unit}`
  return (
    <SettingRow
      title={name}
      subtitle={costs}
      accessibilityLabel={[name, costs, stock, status.label].join(', ')}
      note={
        <Row wrap gap="sm">
          <Label kind="strong" tone={status.tone} figure>
            {stock}
          </Label>
          <StatusBadge {...status} />
        </Row>
      }
      actions={<Button compact variant="text" icon="add-circle-outline" label="Adjust" onPress={onAdjust} />}
      onPress={onAdjust}
    />
  )
}
