/*
 * Lets the user tick recipes in a searchable list and hands over the ticked ones together. The
 * ticks are kept as ids, apart from the query's data, so a recipe that is reloaded while the sheet
 * is open stays ticked and is handed over in its newest state. Closing the sheet in another way
 * calls `onClose` alone, and no recipes are passed on.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { CheckRow } from '@/components/ui/form/CheckRow'
import { Label } from '@/components/ui/Label'
import { QueryList } from '@/components/ui/list/QueryList'
import type { QueryState } from '@/components/ui/list/QueryView'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type { Recipe } from '@/types/catalog'

import { stockToneOf } from './stock-level'

interface RecipeSelectionModalProps {
  recipes: QueryState<Recipe[]>
  /** Gets them in the order of the list. `onClose` follows. */
  onSelectRecipes: (recipes: Recipe[]) => void
  onClose: () => void
}

const NONE = { title: 'No recipes found' }
/**
 * Only the name is searched. The object lives outside the component, so it is the same one in each
 * render.
 */
const SEARCH = { placeholder: 'Search recipes...', textsOf: ({ name }: Recipe) => [name], noMatch: NONE }

export function RecipeSelectionModal({ recipes, onSelectRecipes, onClose }: RecipeSelectionModalProps) {
  const money = useCurrencyFormatter()
  const [ticked, setTicked] = useState<string[]>([])
  // Works from the previous list, so two quick presses both count.
  const toggle = (id: string) =>
    setTicked((previous) =>
      previous.includes(id) ? previous.filter((other) => other !== id) : [...previous, id],
    )

  function add() {
    // Filtering the list, rather than looking up each tick, gives the order of the list: ticking
    // its third and then its first recipe hands over the first one first. A ticked id that has
    // left the data is dropped.
    onSelectRecipes((recipes.data ?? []).filter(({ id }) => ticked.includes(id)))
    onClose()
  }

  function renderRow(recipe: Recipe) {
    const { id, name, cost, quantity, current_stock } = recipe
    const unit = recipe.unit?.abbreviation || 'unit'
    // The price per unit needs a quantity above 0 to divide by: a cost of 500 for 10 gives 50 per
    // unit. Without one the subtitle is left out.
    return (
      <CheckRow
        title={name}
        value={money(cost)}
        subtitle={quantity > 0 ? `${money(cost / quantity)} per ${unit}` : null}
        note={
          <Label kind="caption" tone={stockToneOf(recipe)}>{`Stock: ${current_stock ?? 0} ${unit}`}</Label>
        }
        isChecked={ticked.includes(id)}
        onPress={() => toggle(id)}
      />
    )
  }

  return (
    <CenteredModalSheet
      visible
      size="compact"
      title="Select Recipes"
      onClose={onClose}
      footer={
        <Button label="Add Selected" disabled={!ticked.length && 'Tick a recipe first.'} onPress={add} />
      }
    >
      <QueryList query={recipes} keyOf={({ id }) => id} search={SEARCH} empty={NONE} renderRow={renderRow} />
    </CenteredModalSheet>
  )
}
