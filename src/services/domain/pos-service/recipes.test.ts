/*
 * Runs the recipe functions as a signed-in owner against the backend, together with the saving and
 * reading of items that carry recipe links. The owner is signed up once, before the recipes are
 * made, and is shared by all the tests. Each test gets its own Dough and Cheese, and nothing here
 * deletes the recipes of the tests before it.
 */
import '@test/register-settings'

import { signUpOwner } from '@test/backend'
import { anItemEdit } from '@test/catalog'
import { alertQueue } from '@/services/platform/device/alert-queue'
import { supabase } from '@/services/platform/supabase'

import { createItem } from './create-item'
import { getItemById } from './items'
import {
  calculateItemCostFromRecipes,
  createProductRecipe,
  createRecipe,
  deleteProductRecipe,
  deleteVariationRecipe,
  getProductRecipes,
  getRecipes,
  getVariationRecipes,
  updateRecipe,
  upsertVariationRecipes,
} from './recipes'
import { updateItem } from './update-item'

let userId: string
let dough: string
let cheese: string

beforeAll(async () => {
  const { email, password } = await signUpOwner()
  const { data, error } = await supabase.auth.signInWithPassword({ email, password })
  if (error) throw error
  userId = data.user.id
})
beforeEach(async () => {
  for (const method of ['log', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  // A unit of Dough costs 10 / 4 = 2.5 and one of Cheese 3 / 1 = 3; the cost test below counts
  // with these.
  dough = (await createRecipe({ name: 'Dough', cost: 10, quantity: 4 })).id
  cheese = (await createRecipe({ name: 'Cheese', cost: 3, quantity: 1 })).id
})
afterEach(() => jest.restoreAllMocks())

async function makePizza(recipes?: { recipe_id: string; quantity_used: number }[]) {
  const item = await createItem({ name: 'Pizza', price: 5, variations: [{ name: 'Regular', recipes }] })
  // The item is read again, so that the tests see the variation with its stored id and links.
  const variation = (await getItemById(item.id))!.variations![0]!
  return { itemId: item.id, variation }
}

/**
 * Sorted, because the links come in the order of their ids, which says nothing about their names.
 */
const readLinks = async (variationId: string) =>
  (await getVariationRecipes(variationId))
    .map(({ recipe, quantity_used }) => [recipe?.name, quantity_used])
    .sort()

test('the links of a variation become those that are selected', async () => {
  const { variation } = await makePizza()
  // Two entries for one recipe make a single link, with 2 + 3 = 5.
  const [first] = await upsertVariationRecipes(
    variation.id,
    [
      { recipe_id: dough, quantity_used: 2 },
      { recipe_id: dough, quantity_used: 3 },
    ],
    userId,
  )
  expect(first).toMatchObject({ quantity_used: 5, recipe: { name: 'Dough' } })

  const selection = [
    { recipe_id: dough, quantity_used: 1 },
    { recipe_id: cheese, quantity_used: 2 },
  ]
  const links = await upsertVariationRecipes(variation.id, selection, userId)
  expect(links).toHaveLength(2)
  // The Dough link is changed in place: it keeps its id and creation time while its quantity goes
  // from 5 to 1.
  expect(links).toContainEqual(
    expect.objectContaining({ id: first!.id, created_at: first!.created_at, quantity_used: 1 }),
  )
  await deleteVariationRecipe(first!.id)
  expect(await readLinks(variation.id)).toEqual([['Cheese', 2]])
  // An empty selection is valid and removes the last link, that of Cheese.
  expect(await upsertVariationRecipes(variation.id, [], userId)).toEqual([])
})

test('a refused selection leaves the links as they were', async () => {
  const { variation } = await makePizza([{ recipe_id: dough, quantity_used: 2 }])
  // The id of a user is that of no recipe, so the foreign key refuses the link with the Postgres
  // code 23503. Stale links are deleted only after the new ones are stored, so the Dough link is
  // still there.
  const unknown = [{ recipe_id: userId, quantity_used: 1 }]
  await expect(upsertVariationRecipes(variation.id, unknown, userId)).rejects.toMatchObject({ code: '23503' })
  expect(await readLinks(variation.id)).toEqual([['Dough', 2]])
})

test('an item is saved and read with its recipes; an edit that names none keeps them', async () => {
  const { itemId, variation } = await makePizza([
    { recipe_id: dough, quantity_used: 2 },
    { recipe_id: cheese, quantity_used: 0 },
  ])
  // Cheese has a quantity of 0 and gets no link, which leaves Dough as the first recipe. Its cost
  // stays at the entered 10, as it has no components.
  expect(variation).toMatchObject({ recipe_id: dough, recipes: [{ quantity_used: 2, recipe: { cost: 10 } }] })

  const newPrice = anItemEdit({}, { edited: [{ id: variation.id, price: 7 }] })
  await updateItem(itemId, newPrice)
  expect(await readLinks(variation.id)).toEqual([['Dough', 2]])

  const loaded = [{ recipe_id: dough, quantity_used: 2 }]
  // Both calls pass the same loaded list, though the stored quantity is already 3 at the second.
  // The links that remain are those in changed.
  const relink = (changed: typeof loaded) =>
    updateItem(itemId, { ...newPrice, recipes: [{ variationId: variation.id, loaded, changed }] })
  await relink([{ recipe_id: dough, quantity_used: 3 }])
  expect(await readLinks(variation.id)).toEqual([['Dough', 3]])
  await relink([])
  expect(await readLinks(variation.id)).toEqual([])
})

test('a new item that is stored without its recipes says so', async () => {
  // The link is refused for its unknown recipe, yet the item itself is stored: creating it does
  // not throw, and an alert tells of the missing recipes.
  const { variation } = await makePizza([{ recipe_id: userId, quantity_used: 1 }])
  expect(await readLinks(variation.id)).toEqual([])
  expect(alertQueue.getState().alerts).toMatchObject([{ title: 'Recipes not saved' }])
})

test('the older links of a whole item give its cost', async () => {
  const { itemId } = await makePizza()
  const { id } = await createProductRecipe({ item_id: itemId, recipe_id: dough, quantity_used: 2 })
  await createProductRecipe({ item_id: itemId, recipe_id: cheese, quantity_used: 1 })
  // 2.5 * 2 for Dough and 3 * 1 for Cheese make 8.
  expect(await calculateItemCostFromRecipes(itemId)).toBe(8)
  // A recipe with a whole quantity of 0 has no price per unit and adds nothing, so the 5 of Dough
  // remain.
  await updateRecipe(cheese, { quantity: 0 })
  expect(await calculateItemCostFromRecipes(itemId)).toBe(5)
  await deleteProductRecipe(id)
  expect(await getProductRecipes(itemId)).toHaveLength(1)
})

test('the list of recipes is the active ones by name', async () => {
  await updateRecipe(dough, { is_active: false })
  const names = (await getRecipes(userId)).map(({ name }) => name)
  // The list is compared with its own sorted copy, since it may also hold recipes of earlier
  // tests.
  expect(names).toEqual([...names].sort())
  expect((await getRecipes(userId)).map(({ id }) => id)).not.toContain(dough)
})
