import { type StyleProp, type ViewStyle } from 'react-native'

import { Row } from '@/components/ui/layout'
import { StatusBadge } from '@/components/ui/StatusBadge'
import {
  getCostSourceLabel,
  getCostSourceShortLabel,
  resolveVariationCostMode,
} from '@/services/domain/pos-service/recipe-cost'
import type { CostMode, ItemVariation } from '@/types/catalog'

interface CostSourceBadgeProps {
  /** Takes the place of the variation's own mode. */
  mode?: CostMode
  variation?: Pick<ItemVariation, 'cost_mode' | 'cost_price' | 'recipes'>
  compact?: boolean
  style?: StyleProp<ViewStyle>
}

/** Tells whether a cost comes from recipes or was entered by hand. */
export function CostSourceBadge({ mode, variation = {}, compact, style }: CostSourceBadgeProps) {
  const source = mode ?? resolveVariationCostMode(variation)
  const isRecipe = source === 'auto_recipe'
  return (
    <Row style={style}>
      <StatusBadge
        label={compact ? getCostSourceShortLabel(source) : getCostSourceLabel(source)}
        icon={isRecipe ? 'flask-outline' : 'create-outline'}
        tone={isRecipe ? 'success' : 'muted'}
      />
    </Row>
  )
}
