import { screen } from '@testing-library/react-native'

import { answerAlert } from '@test/notices'
import { fill, press, renderScreen } from '@test/render-screen'
import { signInToShop, workAs } from '@test/shop'
import { loseNextAnswer } from '@test/ticket-shop'

import { adjustIngredientStock } from '@/services/domain/ingredient-service'
import { createDefaultUnitsForUser } from '@/services/domain/pos-service/default-units'
import { randomUUID } from '@/services/platform/device/random'

import { InventoryScreen } from './InventoryScreen'

afterEach(() => void jest.restoreAllMocks())

test("an ingredient is made; its stock moves once at a lost answer, and on top of another device's move", async () => {
  const shop = await signInToShop()
  await createDefaultUnitsForUser(shop.userId)
  await shop.loadCatalog()
  await renderScreen(<InventoryScreen />)
  await press('Create Ingredient')
  await fill('Ingredient Name', 'Flour')
  await fill('Total Cost', '25,000')
  await fill('Quantity', '10')
  await press('Unit, Select unit')
  await press(/^Kilogram/, 'radio')
  await press('Create')
  await press('Adjust')
  const [flour] = await shop.read('pos_recipes')
  expect(flour).toMatchObject({ cost: 25_000, current_stock: 10 })

  await adjustIngredientStock({ id: randomUUID(), recipeId: flour.id, type: 'production', quantity: -1 })
  await press('Remove Stock', 'tab')
  await fill('Quantity', '7,5')
  loseNextAnswer()
  await press('Save')
  await screen.findByText('Failed to adjust stock. Please try again.')
  await fill('Quantity', '8')
  await press('Save')
  await screen.findByText(/^Your first try was recorded after all/)
  await fill('Quantity', '7,5')
  await press('Save')
  await screen.findByText('Low')
  expect(await shop.read('pos_recipes')).toMatchObject([{ current_stock: 1.5 }])

  await press('Stock Movements', 'tab')
  await screen.findByText('Stock after movement: 1.50 kg')
  expect(screen.getByText('Stock after movement: 9.00 kg')).toBeTruthy()
})

test('who may only read the inventory creates and adjusts nothing', async () => {
  const shop = await signInToShop()
  await shop.add('pos_recipes', { name: 'Salt' })
  await workAs({ inventory: { read: true } })
  await renderScreen(<InventoryScreen />)
  for (const control of ['Create Ingredient', 'Adjust']) {
    await press(control)
    expect(await answerAlert()).toMatchObject({ title: 'Access Restricted' })
  }
})
