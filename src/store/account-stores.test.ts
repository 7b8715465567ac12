import { create } from 'zustand'
import { createJSONStorage, persist } from 'zustand/middleware'

import { fastStorage, persistedStoreStorage } from '@/services/platform/kv-storage'

import { resetAccountStores, resetAtSignOut } from './account-stores'

const aStore = (name: string) =>
  create(persist(() => ({ guest: '' }), { name, storage: createJSONStorage(() => persistedStoreStorage) }))

afterEach(() => jest.restoreAllMocks())

test('a reset that fails holds up no other', () => {
  jest.spyOn(console, 'warn').mockImplementation()
  const store = create(() => ({ guest: 'Asha' }))
  resetAtSignOut(() => {
    throw new Error('Closed')
  })
  resetAtSignOut(() => store.setState({ guest: '' }))
  resetAccountStores()
  expect(store.getState().guest).toBe('')
})

test("the copy of a store that has not been loaded since the start goes, the device's own stays", async () => {
  const [tables, device] = [aStore('tables'), aStore('device')]
  resetAtSignOut(() => tables.setState({ guest: '' }), tables)
  for (const store of [tables, device]) store.setState({ guest: 'Asha' })

  // The next start: the modules are new, the storage is the same.
  jest.resetModules()
  jest.doMock('@/services/platform/device/fast-store', () => ({ openFastStore: () => fastStorage }))
  const restarted: typeof import('./account-stores') = require('./account-stores')
  restarted.resetAccountStores()
  await restarted.removeAccountStoreCopies()

  expect(fastStorage.getString('tables')).toBeUndefined()
  expect(fastStorage.getString('device')).toContain('Asha')
})
