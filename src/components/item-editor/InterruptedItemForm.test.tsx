/*
 * Plays an app that ends while the camera is open, and checks that the item form returns with its
 * entries at the next start. A test fills a form, lets it die behind the camera, starts again
 * through `InterruptedItemForm` and saves. The result must be what the first form would have
 * stored: a new item with its picture, or the edits on top of what others have changed.
 */
import { screen, waitFor } from '@testing-library/react-native'

import { fill, press, renderScreen } from '@test/render-screen'
import { signInToShop } from '@test/shop'
import { createDefaultUnitsForUser } from '@/services/domain/pos-service/default-units'
import { offerFile } from '@/services/platform/device/files.node'
import * as pictures from '@/services/platform/device/pictures'
import type { CatalogItem } from '@/types/catalog'

import { CreateItemModal } from './CreateItemModal'
import { EditItemModal } from './EditItemModal'
import { InterruptedItemForm } from './InterruptedItemForm'

const onClose = jest.fn()

/** The camera is in front, and Android ends the app behind it. */
async function dieBehindCamera() {
  // A promise that does not settle: the picker gives no answer before the app is gone. The mock
  // holds for one call.
  jest.spyOn(pictures, 'pickPicture').mockImplementationOnce(() => new Promise(() => undefined))
  await press('Edit POS tile')
  await fill('Tile label', 'Chai')
  await press('Take a photo')
  await screen.unmountAsync()
}

/**
 * While the PIN is due the form must not appear; it comes once that is over.
 */
async function startAgain() {
  const { rerender } = await renderScreen(<InterruptedItemForm isPinDue />)
  expect(screen.queryByLabelText('Item name')).toBeNull()
  rerender(<InterruptedItemForm isPinDue={false} />)
  await screen.findByLabelText('Item name')
}

async function openShop() {
  const shop = await signInToShop()
  const category_id = await shop.add('pos_categories', { name: 'Beverages', location_id: shop.locationId })
  await createDefaultUnitsForUser(shop.userId)
  return { ...shop, category_id }
}

test('a new item comes back with its entries and the picture, once', async () => {
  const shop = await openShop()
  await shop.loadCatalog()
  await renderScreen(<CreateItemModal isVisible onClose={onClose} />)
  await fill('Item name', 'Tea')
  await press('Categories, Select a category')
  await press('Beverages', 'radio')
  await fill('Price', '500')
  await fill('Stock quantity', '3')
  await dieBehindCamera()

  // The photo turns up only now, after the old screen is gone, so the restarted form has to
  // collect it.
  offerFile('tea.jpg', 'picture')
  await startAgain()
  await press('Save')
  await waitFor(async () => expect(await shop.read('pos_items')).toHaveLength(1))
  const [item] = await shop.read('pos_items')
  expect(item).toMatchObject({ name: 'Tea', price: 500, category_id: shop.category_id })
  // Fetches the stored address to prove that the file's content was uploaded too.
  expect(await (await fetch(item.image_url)).text()).toBe('picture')
  await waitFor(() => expect(screen.queryByLabelText('Item name')).toBeNull())

  // A further start must find nothing, or the same item could be created twice.
  await screen.unmountAsync()
  await renderScreen(<InterruptedItemForm isPinDue={false} />)
  expect(screen.queryByLabelText('Item name')).toBeNull()
})

test('an edited item comes back without undoing what others have changed, also when no photo was taken', async () => {
  const shop = await openShop()
  const { category_id, locationId: location_id } = shop
  const id = await shop.add('pos_items', { name: 'Tea', price: 500, category_id, location_id })
  await shop.add('pos_variations', {
    item_id: id,
    name: 'Regular',
    price: 500,
    is_default: true,
    location_id,
  })
  await shop.loadCatalog()
  // Just an id and a name, without variations, so the layer has to read the item itself.
  const item = { id, name: 'Tea' } as CatalogItem
  await renderScreen(<EditItemModal isVisible item={item} onClose={onClose} />)
  await fill('Item name', 'Green tea')
  await dieBehindCamera()
  // Somebody else adds a description while the app is down. The save must bring the new name
  // without putting the old state of the description back.
  await shop.client.from('pos_items').update({ description: 'Hot' }).eq('id', id).throwOnError()

  // No file is offered this time: the entries must return without a photo.
  await startAgain()
  await press('Save')
  await waitFor(async () =>
    expect(await shop.read('pos_items')).toMatchObject([
      { name: 'Green tea', description: 'Hot', price: 500 },
    ]),
  )
})
