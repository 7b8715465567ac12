import { format } from 'date-fns/format'
import { useState } from 'react'

import { Chips } from '@/components/ui/Chips'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import { useIngredientMovements } from '@/hooks/queries/useIngredients'
import type { RecipeStockMovement } from '@/services/domain/ingredient-service'
import { capitalized } from '@/utils/names'

import { formatQuantity, getMovementColor, getMovementIcon } from './stock'

const FILTERS = [
  { value: 'all', label: 'All' },
  { value: 'sale', label: 'Sales' },
  { value: 'purchase', label: 'Purchases' },
  { value: 'adjustment', label: 'Adjustments' },
  { value: 'production', label: 'Production' },
]

export function StockMovementsTab({ onViewRecipes }: { onViewRecipes: () => void }) {
  const movements = useIngredientMovements()
  const [filter, setFilter] = useState('all')
  const filters = FILTERS.map(({ value, label }) => {
    const icon = value === 'all' ? 'list' : getMovementIcon(value)
    return {
      value,
      label,
      leading: <Icon name={icon} size={18} tone={value === filter ? 'onPrimary' : 'muted'} />,
    }
  })
  const wayOn = { actionLabel: 'View Recipes', actionIcon: 'list', onAction: onViewRecipes } as const
  return (
    <QueryList
      query={movements}
      waitingText="Loading stock movements..."
      rows={movements.data?.filter(({ movement_type }) => filter === 'all' || movement_type === filter)}
      keyOf={({ id }) => id}
      search={{
        placeholder: 'Search movements...',
        textsOf: ({ recipe, notes }) => [recipe?.name, notes],
        noMatch: {
          ...wayOn,
          title: 'No Movements Found',
          subtitle: 'No stock movements match your search criteria. Try adjusting your search terms.',
        },
      }}
      header={
        <Column padding="lg">
          <Chips choices={filters} value={filter} onChange={setFilter} />
        </Column>
      }
      empty={{
        ...wayOn,
        title: 'No Stock Movements Yet',
        subtitle:
          'Stock movements will appear here when recipes are used in sales or when you make stock adjustments.',
      }}
      renderRow={(movement) => <MovementRow movement={movement} />}
    />
  )
}

function MovementRow({ movement }: { movement: RecipeStockMovement }) {
  const { recipe, movement_type: type, quantity, notes, created_at, remaining_stock } = movement
  const unit = recipe?.unit?.abbreviation ?? ''
  const tone = getMovementColor(type, quantity)
  return (
    <Row padding="lg">
      <Icon name={getMovementIcon(type)} size={24} tone={tone} />
      <Column fill gap={0}>
        <Label kind="strong">{recipe?.name ?? 'Unknown Recipe'}</Label>
        <Label kind="caption" tone="muted">
          {`${capitalized(type)} · ${format(new Date(created_at), 'MMM dd, yyyy HH:mm')}`}
        </Label>
        {notes ? <Label kind="caption">{notes}</Label> : null}
        <Label kind="caption" tone={remaining_stock <= 0 ? 'danger' : 'plain'}>
          {`Stock after movement: ${remaining_stock.toFixed(2)} ${unit}`}
        </Label>
      </Column>
      <Label kind="strong" tone={tone} figure>{`${formatQuantity(quantity)} ${unit}`}</Label>
    </Row>
  )
}
