/*
 * Follows the recovery copy of a cart in the device's storage, with fake timers in place of real
 * waiting.
 */
import '@test/register-settings'

import { kvStorage } from '@/services/platform/kv-storage'

import { anItem } from '@test/catalog'
import { startCartCheckpoints } from './cart-checkpoint'
import { createCart } from './cart-store'

const stored = () => kvStorage.getJSON('user:asha:harbour:cart-recovery')

test('the cart is on the device 250 ms after the last of a burst of changes, and gone with the last line', () => {
  jest.useFakeTimers()
  const cart = createCart()
  const stop = startCartCheckpoints(cart, 'asha', 'harbour')
  const { addItem, updateItemQuantity } = cart.getState()
  addItem(anItem({ name: 'Chapati' }))
  jest.advanceTimersByTime(200)
  addItem(anItem({ name: 'Tea' }))
  // Now 449 ms after the first item but only 249 after the second: each change starts the wait
  // again.
  jest.advanceTimersByTime(249)
  expect(stored()).toBeNull()
  jest.advanceTimersByTime(1)
  expect(stored()).toMatchObject({
    userId: 'asha',
    locationId: 'harbour',
    version: 1,
    updatedAt: Date.now(),
    items: [{ name: 'Chapati' }, { name: 'Tea' }],
  })

  // Quantity 0 removes a line, and the emptied cart takes its stored copy with it.
  for (const { id } of cart.getState().items) updateItemQuantity(id, 0)
  jest.advanceTimersByTime(250)
  expect(stored()).toBeNull()

  addItem(anItem())
  // Stopped within the 250 ms, so the write still pending must not happen.
  stop()
  jest.advanceTimersByTime(250)
  expect(stored()).toBeNull()
})
