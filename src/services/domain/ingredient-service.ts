import { readAll, requireUserId } from '@/services/domain/shared/backend-reads'
import { supabase } from '@/services/platform/supabase'

// Ingredients belong to the account as a whole, and live on the backend alone.

export async function listIngredients() {
  const userId = await requireUserId()
  return readAll(() =>
    supabase
      .from('pos_recipes')
      .select('*, unit:pos_units(id, name, abbreviation)')
      .match({ user_id: userId, is_active: true })
      .order('name'),
  )
}

export type Ingredient = Awaited<ReturnType<typeof listIngredients>>[number]

type NewIngredient = Pick<Ingredient, 'id' | 'name' | 'description' | 'cost' | 'quantity' | 'unit_id'>

/** Sent again under its id, it is stored once. Its stock starts at what was bought. */
export async function createIngredient(fields: NewIngredient): Promise<void> {
  const row = { ...fields, current_stock: fields.quantity, user_id: await requireUserId(), is_active: true }
  await supabase.from('pos_recipes').upsert(row, { ignoreDuplicates: true }).throwOnError()
}

/** Whether the new quantity corrects the first or comes on top of it, only the user knows. */
export class AlreadyAdjusted extends Error {
  override message = 'Your first try was recorded after all. Close this form and check the stock.'
}

interface Adjustment {
  /** Drawn when the form opens: however often it is sent, the stock moves once. */
  id: string
  recipeId: string
  type: string
  /** Negative takes stock away. */
  quantity: number
  notes?: string
}

export async function adjustIngredientStock({
  id,
  recipeId,
  type,
  quantity,
  notes,
}: Adjustment): Promise<void> {
  const { data } = await supabase
    .rpc('adjust_recipe_stock', {
      p_movement_id: id,
      p_recipe_id: recipeId,
      p_movement_type: type,
      p_quantity: quantity,
      p_notes: notes,
    })
    .throwOnError()
  if ((data as { applied: boolean }).applied) return
  const first = await supabase
    .from('pos_recipe_stock_movements')
    .select('quantity')
    .eq('id', id)
    .single()
    .throwOnError()
  if (first.data.quantity !== quantity) throw new AlreadyAdjusted()
}

/** The newest hundred, each with the stock that it left. */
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
    return { ...movement, remaining_stock: (movement.recipe?.current_stock ?? 0) - moved }
  })
}

export type RecipeStockMovement = Awaited<ReturnType<typeof listMovements>>[number]
