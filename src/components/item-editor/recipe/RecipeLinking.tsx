/*
 * Shows the recipe selections that it is given, each with its quantity, cost and remove button,
 * and a total below them. While the list is empty it offers a button that opens
 * `RecipeSelectionModal` instead. No selection is held here: adding and removing both pass a new
 * list to `onChange`, and the next render shows what the parent made of it. The query of costed
 * recipes feeds the picker and also refreshes the figures of recipes already selected.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { Icon } from '@/components/ui/Icon'
import { IconButton } from '@/components/ui/IconButton'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useCostedRecipes } from '@/hooks/queries/useRecipeLinks'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { calculateRecipeCostEstimate, type RecipeSelection } from '@/services/domain/pos-service/recipe-cost'

import { RecipeSelectionModal } from './RecipeSelectionModal'

interface RecipeLinkingProps {
  selections: RecipeSelection[]
  /**
   * Gets the whole new list, not the difference. Removal filters by position, so one of two links
   * to the same recipe can go while the other keeps its quantity.
   */
  onChange: (selections: RecipeSelection[]) => void
}

/** One recipe can be linked here. Links made elsewhere may be several, each with a quantity of its own. */
export function RecipeLinking({ selections, onChange }: RecipeLinkingProps) {
  const recipes = useCostedRecipes()
  const money = useCurrencyFormatter()
  const [isPicking, setPicking] = useState(false)
  // The query's recipe wins over the one in the selection, so name and cost follow later changes.
  // Until the data is there, or if the id is not in it, the given recipe is shown. Order and
  // length stay those of `selections`, which the index passed to the remove button relies on.
  const shown = selections.map(({ recipe, quantity }) => ({
    recipe: recipes.data?.find(({ id }) => id === recipe.id) ?? recipe,
    quantity,
  }))

  // The picker may hand over several recipes, but only the first is linked, with quantity 1; an
  // empty list changes nothing.
  return (
    <Column padding="lg">
      <Row gap="sm">
        <Icon name="restaurant-outline" tone="primary" />
        <Label kind="strong">Recipe linking</Label>
      </Row>
      <Label kind="caption" tone="muted">
        Recipe creation is dashboard-based. Select existing recipes only.
      </Label>
      {shown.length === 0 ? (
        <Button
          compact
          variant="secondary"
          icon="add"
          label="Add Existing Recipe"
          onPress={() => setPicking(true)}
        />
      ) : (
        <>
          <Section title="Selected Recipes" rows>
            {shown.map(({ recipe, quantity }, index) => (
              <SettingRow
                key={`${recipe.id}-${index}`}
                title={recipe.name ?? ''}
                subtitle={`${quantity} ${recipe.unit?.abbreviation || 'unit'} · Cost: ${money(calculateRecipeCostEstimate([{ recipe, quantity }]))}`}
                actions={
                  <IconButton
                    bare
                    icon="trash-outline"
                    tone="danger"
                    label={`Remove ${recipe.name ?? ''}`}
                    onPress={() => onChange(selections.filter((_, other) => other !== index))}
                  />
                }
              />
            ))}
          </Section>
          <Row>
            <Label fill>Total recipe cost:</Label>
            <Label kind="strong" figure>
              {money(calculateRecipeCostEstimate(shown))}
            </Label>
          </Row>
        </>
      )}
      {isPicking && (
        <RecipeSelectionModal
          recipes={recipes}
          onSelectRecipes={([recipe]) => recipe && onChange([{ recipe, quantity: 1 }])}
          onClose={() => setPicking(false)}
        />
      )}
    </Column>
  )
}
