import { hashPin } from './pin-hash'

test('equal PINs compare equal, and the same PIN differs between devices', async () => {
  const [first, again, other] = await Promise.all(['1234', '1234', '1235'].map(hashPin))
  expect(first).toBe(again)
  expect(first).not.toBe(other)

  jest.resetModules() // a device with nothing in its secure store
  const elsewhere = require('./pin-hash') as typeof import('./pin-hash')
  expect(await elsewhere.hashPin('1234')).not.toBe(first)
})
