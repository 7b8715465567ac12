/*
 * Prepares what a measurement of a small restaurant needs: an owner with a location, tables and
 * one dish in the backend, and a printer for the kitchen.
 */
import { signUpOwner } from '../test/backend'
import { anItem, aVariation } from '../test/catalog'
import { addMenu } from '../test/stocked-menu'

/** One location with two tables, which sells pilau. */
export async function openRestaurant() {
  const owner = await signUpOwner()
  const { client, email, password, userId } = owner
  const place = { name: 'Market Street', is_default: true }
  const { data: location } = await client.from('pos_locations').insert(place).select().single().throwOnError()
  const tables = ['1', '2'].map((name) => ({ name, location_id: location.id }))
  await client.from('pos_tables').insert(tables).throwOnError()
  // The item takes its id from the variation, and the menu rows reuse both ids, so the returned
  // dish matches what the backend holds.
  const variation = aVariation({ price: 5000, stock_quantity: 1000 })
  const item = anItem({ id: variation.item_id, name: 'Pilau', price: 5000, variations: [variation] })
  await addMenu(owner, location.id, [{ id: item.id, variationId: variation.id, name: 'Pilau', price: 5000 }])
  return { userId, dish: { item, variation }, signIn: { email, password, location } }
}

/** It is made for the tests, whose runner has this. */
export async function startKitchenPrinter() {
  // A static import would be evaluated before this assignment, so the printer's module is loaded
  // dynamically after it.
  Object.assign(globalThis, { afterEach: () => undefined })
  const { startPrinter } = await import('../test/printer')
  return startPrinter('Kitchen')
}
