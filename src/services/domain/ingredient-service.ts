import { recipeComponents, withCost } from '@/services/domain/pos-service/recipes'
import { readAll, requireUserId } from '@/services/domain/shared/backend-reads'
import { supabase } from '@/services/platform/supabase'
import { withoutNoise } from '@/utils/numbers'

// Ingredients belong to the account as a whole, and live on the backend alone.

const listed = `*, unit:pos_units(id, name, abbreviation), ${recipeComponents}` as const

export async function listIngredients() {
  const userId = await requireUserId()
  const rows = await readAll(() =>
    supabase.from('pos_recipes').select(listed).match({ user_id: userId, is_active: true }).order('name'),
  )
  return rows.map(withCost)
}

export type Ingredient = Awaited<ReturnType<typeof listIngredients>>[number]

type NewIngredient = Pick<Ingredient, 'id' | 'name' | 'description' | 'cost' | 'quantity' | 'unit_id'>

/**
 * The stock starts at what was bought. Sent again with the same id, the ingredient is stored once, as it was last
 * entered. This then returns nothing: read the list.
 */
export async function createIngredient(fields: NewIngredient): Promise<Ingredient | undefined> {
  const row = { ...fields, current_stock: fields.quantity, user_id: await requireUserId(), is_active: true }
  const recipes = () => supabase.from('pos_recipes')
  const added = await recipes().upsert(row, { ignoreDuplicates: true }).select(listed).throwOnError()
  if (added.data[0]) return withCost(added.data[0])

  // The stock is corrected only if it has not moved since the first try.
  const { id, quantity } = fields
  const first = await recipes().select('quantity').eq('id', id).single().throwOnError()
  const unmoved = { id, current_stock: first.data.quantity }
  await recipes().update({ current_stock: quantity }).match(unmoved).throwOnError()
  await recipes().update(fields).eq('id', id).throwOnError()
}

/** The register writes all but "sale". */
export type RecipeMovementType = 'purchase' | 'adjustment' | 'production' | 'sale'

/** The second try has another quantity than the stored first one. Only the user knows which was meant. */
export class AlreadyAdjusted extends Error {
  override message = 'Your first try was recorded after all. Close this form and check the stock.'
}

interface Adjustment {
  /** Drawn when the form opens: however often it is sent, the stock moves once. */
  id: string
  recipeId: string
  type: RecipeMovementType
  /** Negative takes stock away. */
  quantity: number
  notes?: string
}

/** Returns the stock that is there now. */
export async function adjustIngredientStock({
  id,
  recipeId,
  type,
  quantity,
  notes,
}: Adjustment): Promise<number> {
  const { data } = await supabase
    .rpc('adjust_recipe_stock', {
      p_movement_id: id,
      p_recipe_id: recipeId,
      p_movement_type: type,
      p_quantity: quantity,
      p_notes: notes,
    })
    .throwOnError()
  const { applied, current_stock } = data as { applied: boolean; current_stock: number }
  if (applied) return current_stock
  const first = await supabase
    .from('pos_recipe_stock_movements')
    .select('quantity, movement_type')
    .eq('id', id)
    .single()
    .throwOnError()
  if (first.data.quantity !== quantity || first.data.movement_type !== type) throw new AlreadyAdjusted()
  return current_stock
}

/** The newest hundred, each with the stock that was there after it. */
export async function listMovements() {
  const { data } = await supabase
    .from('pos_recipe_stock_movements')
    .select('*, recipe:pos_recipes(id, name, current_stock, unit:pos_units(abbreviation))')
    .eq('user_id', await requireUserId())
    .order('created_at', { ascending: false })
    .limit(100)
    .throwOnError()
  const movedSince = new Map<string, number>()
  return data.map((movement) => {
    const moved = movedSince.get(movement.recipe_id) ?? 0
    movedSince.set(movement.recipe_id, moved + movement.quantity)
    // Rounded, because sums of tenths can end a hair above or below 0.
    const remaining_stock = withoutNoise((movement.recipe?.current_stock ?? 0) - moved)
    return { ...movement, remaining_stock }
  })
}

export type RecipeStockMovement = Awaited<ReturnType<typeof listMovements>>[number]
