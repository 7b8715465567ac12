/*
 * Reads and writes recipes, and the links that say how much of each goes into a variation or a
 * whole item. Recipe lists, single recipes and the links of variations pass through one function
 * on reading, which puts the cost of the components in place of the entered one. The links of many
 * variations are fetched by one call and joined to the variations by another, so the read can
 * start before the variations are there. Replacing a variation's links takes several requests,
 * whose order keeps the old links if the new ones are refused.
 */
import { showAlert } from '@/services/platform/device/alert'
import { readAllPages } from '@/services/platform/paged-read'
import { supabase } from '@/services/platform/supabase'
import type { VariationRecipeLink } from '@/types/catalog'
import type { Database } from '@/types/database'

import { dataOf, generateUUID } from '@/services/domain/shared/catalog-copies'
import { isNoAnswer, reasonOf } from '@/utils/errors'
import { roundToCents } from '@/utils/money'

import { calculateRecipeCostEstimate } from './recipe-cost'

// Recipes and their links exist on the backend alone: without it, each of these calls fails

type Tables = Database['public']['Tables']

/**
 * The unit is joined over a named foreign key, which PostgREST needs wherever two tables are
 * related in more than one way.
 */
const recipeWithUnit = '*, unit:pos_units!pos_recipes_unit_id_fkey(*)'
export const recipeComponents =
  'components:pos_recipe_components(quantity_required, item:pos_storage_items(cost_per_unit))'
/**
 * The literal type must survive, because the Supabase client derives the type of the rows from the
 * text of the select.
 */
const costedRecipe = `${recipeWithUnit}, ${recipeComponents}` as const
const linkWithRecipe = `*, recipe:pos_recipes(${costedRecipe})` as const

// Recipes

interface Costed {
  cost: number
  components: { quantity_required: number; item: { cost_per_unit: number | null } | null }[]
}

/** A recipe costs as much as its components, or what was entered if it has none. */
export function withCost<Row extends Costed>({ components, ...recipe }: Row): Omit<Row, 'components'> {
  // An item that is missing or has no cost counts as 0. A recipe with components therefore never
  // falls back to its entered cost, even if they add up to 0.
  const costs = components.map(
    ({ quantity_required, item }) => quantity_required * (item?.cost_per_unit ?? 0),
  )
  const cost = costs.length > 0 ? roundToCents(costs.reduce((sum, one) => sum + one, 0)) : recipe.cost
  return { ...recipe, cost }
}

/** The active ones by name. */
export const getRecipes = async (userId: string) =>
  dataOf(
    await readAllPages(() =>
      supabase
        .from('pos_recipes')
        .select(costedRecipe)
        .eq('user_id', userId)
        .eq('is_active', true)
        .order('name'),
    ),
    'Error fetching recipes:',
  ).map(withCost)

export async function findRecipe(id: string) {
  // An id that matches no row gives null here and not an error, and null is passed on below.
  const found = await supabase.from('pos_recipes').select(costedRecipe).eq('id', id).maybeSingle()
  const recipe: typeof found.data = dataOf(found, 'Error fetching recipe:')
  return recipe && withCost(recipe)
}

export const createRecipe = async (recipe: Tables['pos_recipes']['Insert']) =>
  dataOf(
    await supabase.from('pos_recipes').insert(recipe).select(recipeWithUnit).single(),
    'Error creating recipe:',
  )

/**
 * Asking for a single row makes an unknown id an error; the update alone would change nothing and
 * succeed.
 */
export const updateRecipe = async (id: string, changes: Tables['pos_recipes']['Update']) =>
  dataOf(
    await supabase.from('pos_recipes').update(changes).eq('id', id).select(recipeWithUnit).single(),
    'Error updating recipe:',
  )

// What a variation is made of

export async function getVariationRecipes(variationId: string) {
  const ofVariation = supabase
    .from('pos_variation_recipes')
    .select(linkWithRecipe)
    .eq('variation_id', variationId)
  // Without an order, the database may return the same links differently from one read to the
  // next.
  const links = dataOf(await ofVariation.order('id'), 'Error fetching variation recipes:')
  return links.map(({ recipe, ...link }) => ({ ...link, recipe: recipe && withCost(recipe) }))
}

/**
 * An id that matches no link is no error: the delete then removes nothing.
 */
export async function deleteVariationRecipe(id: string): Promise<void> {
  dataOf(
    await supabase.from('pos_variation_recipes').delete().eq('id', id),
    'Error deleting variation recipe:',
  )
}

// Start these reads together with those of the items: over a slow line, that halves the wait

export const fetchLinksOfItem = (itemId: string) =>
  readAllPages(() =>
    supabase
      .from('pos_variation_recipes')
      .select(`${linkWithRecipe}, variation:pos_variations!inner(item_id)`)
      .eq('variation.item_id', itemId),
  )

/** One read serves a whole catalog: it has thousands of variations, and few recipes. */
export const fetchAllLinks = () =>
  readAllPages(() => supabase.from('pos_variation_recipes').select(linkWithRecipe))

/** Gives each variation its links. When their read fails, the variations come back as they are. */
export async function attachRecipeMappingsToVariations<
  Variation extends { id?: string; recipe_id?: string | null },
>(
  variations: readonly Variation[],
  fetching: ReturnType<typeof fetchAllLinks>,
): Promise<(Variation & { recipes?: VariationRecipeLink[]; recipe_id?: string | null })[]> {
  // The caller has already started this read. A failed response arrives as an error value, so the
  // variations can still be returned.
  const { data, error } = await fetching
  if (error) {
    console.error('Error attaching variation recipe mappings:', error)
    // No empty lists are added here: they would say that the variations have no recipes, when that
    // is not known.
    return [...variations]
  }
  const found = new Map<string, VariationRecipeLink[]>()
  for (const { variation_id, recipe_id, quantity_used, recipe } of data) {
    // A link that came without its recipe has no cost to show and is left out.
    if (!recipe) continue
    const links = found.get(variation_id) ?? []
    // A quantity of 0, or one that is no number, is read as 1.
    links.push({ recipe_id, quantity_used: Number(quantity_used) || 1, recipe: withCost(recipe) })
    found.set(variation_id, links)
  }
  return variations.map((variation) => {
    // A variation without an id cannot be matched to links, so it passes through unchanged.
    if (!variation.id) return variation
    const recipes = found.get(variation.id) ?? []
    // The single recipe_id follows the first link that was read. A variation without links keeps
    // its own, or gets null.
    return { ...variation, recipes, recipe_id: recipes[0]?.recipe_id ?? variation.recipe_id ?? null }
  })
}

/**
 * The text starts in lower case because the alert puts it after "The item is saved, but".
 */
export const NO_NETWORK = new Error('its recipes can be changed only with a network.')

/** For an item that was stored without them. */
export const tellRecipesNotSaved = (error: unknown): void =>
  showAlert('Recipes not saved', `The item is saved, but ${reasonOf(isNoAnswer(error) ? NO_NETWORK : error)}`)

export type RecipeLinkSelection = Pick<VariationRecipeLink, 'recipe_id' | 'quantity_used'>[]

/** Makes the variation's links equal to the selection. New links are stored before old ones are deleted. */
export async function upsertVariationRecipes(
  variationId: string,
  selection: RecipeLinkSelection,
  userId: string,
  locationId?: string | null,
) {
  // One total for each recipe: entries of 2 and 3 for the same one become a single link with 5.
  // Entries without a recipe are skipped.
  const quantities = new Map<string, number>()
  for (const { recipe_id, quantity_used } of selection) {
    if (recipe_id) quantities.set(recipe_id, (quantities.get(recipe_id) ?? 0) + Number(quantity_used ?? 0))
  }
  const existing = dataOf(
    await supabase.from('pos_variation_recipes').select('id, recipe_id').eq('variation_id', variationId),
    'Error fetching existing variation recipes:',
  )
  const updated_at = new Date().toISOString()
  // A recipe that is already linked keeps the id of its link, so the upsert changes that row and
  // leaves its creation time alone. A generated id makes a new row.
  const wanted = [...quantities].map(([recipe_id, quantity_used]) => ({
    id: existing.find((link) => link.recipe_id === recipe_id)?.id ?? generateUUID(),
    variation_id: variationId,
    recipe_id,
    quantity_used,
    user_id: userId,
    location_id: locationId ?? null,
    updated_at,
  }))
  if (wanted.length > 0) {
    dataOf(await supabase.from('pos_variation_recipes').upsert(wanted), 'Error upserting variation recipes:')
  }
  // If a recipe was linked twice, only the first of these links is reused above, and the other is
  // stale as well.
  const stale = existing.filter(({ id }) => !wanted.some((link) => link.id === id))
  if (stale.length > 0) {
    const ids = stale.map(({ id }) => id)
    // The requests share no transaction. If this one fails, the old links remain beside the new
    // ones, and repeating the call with the same selection removes them.
    dataOf(
      await supabase.from('pos_variation_recipes').delete().in('id', ids),
      'Error deleting stale variation recipes:',
    )
  }
  // Reads the links again, so that the caller gets them as stored and with their recipes, which
  // the rows sent above do not hold.
  return getVariationRecipes(variationId)
}

// What a whole item is made of: older links

export const getProductRecipes = async (itemId: string) =>
  dataOf(
    await supabase.from('pos_product_recipes').select(linkWithRecipe).eq('item_id', itemId),
    'Error fetching product recipes:',
  )

export const createProductRecipe = async (link: Tables['pos_product_recipes']['Insert']) =>
  dataOf(
    await supabase.from('pos_product_recipes').insert(link).select().single(),
    'Error creating product recipe:',
  )

export async function deleteProductRecipe(id: string): Promise<void> {
  dataOf(await supabase.from('pos_product_recipes').delete().eq('id', id), 'Error deleting product recipe:')
}

/**
 * Links without a recipe or a positive quantity are dropped by the estimate, so an item that has
 * no links costs 0.
 */
export const calculateItemCostFromRecipes = async (itemId: string): Promise<number> =>
  calculateRecipeCostEstimate(
    (await getProductRecipes(itemId)).map(({ recipe, quantity_used }) => ({
      recipe,
      quantity: quantity_used,
    })),
  )
