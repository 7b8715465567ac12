import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { Column } from '@/components/ui/layout'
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
  const money = useCurrencyFormatter()
  const may = usePermissionGuard('inventory')
  const [isCreating, setCreating] = useState(false)
  const [adjusted, setAdjusted] = useState<Ingredient | null>(null)

  return (
    <>
      <QueryList
        query={ingredients}
        waitingText="Loading recipes..."
        rows={ingredients.data}
        keyOf={({ id }) => id}
        search={{
          placeholder: 'Search recipes...',
          textsOf: ({ name }) => [name],
          noMatch: {
            title: 'No Ingredients Found',
            subtitle:
              'No ingredients match your search criteria. Try adjusting your search or create a new ingredient.',
          },
        }}
        header={
          <Column padding="lg">
            <Button
              compact
              icon="add"
              label="Create Ingredient"
              onPress={() => may('create') && setCreating(true)}
            />
          </Column>
        }
        empty={{
          title: 'No Ingredients Yet',
          subtitle: 'Create your first ingredient to start tracking recipe costs and inventory.',
        }}
        renderRow={(ingredient) => {
          const { name, cost, quantity, current_stock } = ingredient
          const unit = ingredient.unit?.abbreviation ?? ''
          const adjust = () => may('update') && setAdjusted(ingredient)
          return (
            <SettingRow
              title={name}
              subtitle={`Stock: ${current_stock} ${unit}\n${money(cost)}\n${money(cost / quantity)} per ${unit}`}
              trailing={<StatusBadge {...getStockStatus(ingredient)} />}
              actions={
                <Button compact variant="text" icon="add-circle-outline" label="Adjust" onPress={adjust} />
              }
              onPress={adjust}
            />
          )
        }}
      />
      {isCreating && <CreateRecipeModal onClose={() => setCreating(false)} />}
      {adjusted && <StockAdjustmentModal recipe={adjusted} onClose={() => setAdjusted(null)} />}
    </>
  )
}
