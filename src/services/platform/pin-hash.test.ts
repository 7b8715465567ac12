import { hashPin } from './pin-hash'

test('equal PINs compare equal, and the same PIN differs between devices', async () => {
  const [first, again, other] = await Promise.all(['1234', '1234', '1235'].map(hashPin))
  expect(first).toBe(again)
  expect(first).not.toBe(other)

  jest.resetModules() // a device with nothing in its secure store
  const elsewhere = require('./pin-hash') as typeof import('./pin-hash')
  expect(await elsewhere.hashPin('1234')).not.toBe(first)
})

test('a damaged key does not end all PINs', async () => {
  jest.resetModules()
  const { secureStore } = require('./device/secure-store') as typeof import('./device/secure-store')
  await secureStore.setItem('pin-hash-key', 'x{')
  const { hashPin } = require('./pin-hash') as typeof import('./pin-hash')
  expect(await hashPin('1234')).toMatch(/^[0-9a-f]{64}$/)
})
