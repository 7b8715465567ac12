import { mkdirSync, mkdtempSync, renameSync, rmdirSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { asyncStore } from './device/async-store'
import {
  clearFastStoreKeys,
  clearUserScopedKeys,
  fastStorage,
  kvStorage,
  migrateLegacyStorageKeys,
  persistedStoreStorage,
  scopedStorageKey,
} from './kv-storage'

afterEach(() => fastStorage.getAllKeys().forEach(fastStorage.remove))

test.each([
  { userId: '', locationId: undefined, key: 'user:anonymous:global:cart-recovery' },
  { userId: 'u1', locationId: 'l1', key: 'user:u1:l1:cart-recovery' },
])('the scoped key is $key', ({ userId, locationId, key }) => {
  expect(scopedStorageKey('cart-recovery', userId, locationId)).toBe(key)
})

test('clearing the keys of one user spares a user whose id begins alike', () => {
  const keys = ['ab', 'abc'].map((userId) => scopedStorageKey('x', userId, 'l1'))
  for (const key of [...keys, 'themeMode']) kvStorage.setString(key, 'stays')
  clearUserScopedKeys('ab')
  expect(fastStorage.getAllKeys()).toEqual([keys[1], 'themeMode'])
  clearUserScopedKeys()
  expect(fastStorage.getAllKeys()).toEqual(['themeMode'])
})

test('JSON that cannot be read counts as nothing and stays in place', () => {
  kvStorage.setJSON('cart', { lines: [1] })
  expect(kvStorage.getJSON('cart')).toEqual({ lines: [1] })
  kvStorage.setString('cart', '{"lines":')
  expect(kvStorage.getJSON('cart')).toBeNull()
  expect(kvStorage.getString('cart')).toBe('{"lines":')
  expect(kvStorage.getJSON('never written')).toBeNull()
  expect(kvStorage.getString('never written')).toBeUndefined()
})

describe('values of earlier versions', () => {
  test('are copied once, and never over a newer one', async () => {
    kvStorage.setString('themeMode', 'dark')
    await asyncStore.setItem('themeMode', 'light')
    await asyncStore.setItem('manifest', '17')
    await migrateLegacyStorageKeys(['themeMode', 'manifest', 'unknown'])
    expect(kvStorage.getString('themeMode')).toBe('dark')
    expect(kvStorage.getString('manifest')).toBe('17')

    await asyncStore.setItem('unknown', 'too late')
    await migrateLegacyStorageKeys(['unknown'])
    expect(kvStorage.getString('unknown')).toBeUndefined()

    clearFastStoreKeys(['unknown'])
    await migrateLegacyStorageKeys(['unknown'])
    expect(kvStorage.getString('unknown')).toBe('too late')
  })

  test('reach a persisted store, whose next write ends the older copy', async () => {
    await asyncStore.setItem('team-store', 'old')
    expect(await persistedStoreStorage.getItem('team-store')).toBe('old')
    await persistedStoreStorage.setItem('team-store', 'new')
    expect(await asyncStore.getItem('team-store')).toBeNull()
    expect(await persistedStoreStorage.getItem('team-store')).toBe('new')

    const removing = jest.spyOn(asyncStore, 'removeItem')
    await persistedStoreStorage.setItem('team-store', 'newer')
    expect(removing).not.toHaveBeenCalled()
    removing.mockRestore()
  })

  test('do not come back after a removal', async () => {
    await asyncStore.setItem('team-store', 'old')
    await persistedStoreStorage.getItem('team-store')
    await persistedStoreStorage.removeItem('team-store')
    expect(await persistedStoreStorage.getItem('team-store')).toBeNull()
    expect(fastStorage.getAllKeys()).toEqual([])
  })

  test('do not replace what was written while they were being read', async () => {
    await asyncStore.setItem('team-store', 'old')
    const read = persistedStoreStorage.getItem('team-store')
    kvStorage.setString('team-store', 'new')
    expect(await read).toBe('new')
  })
})

describe('opening', () => {
  const folder = mkdtempSync(join(tmpdir(), 'register-kv-'))
  const file = join(folder, 'zolva-fast-state.json')
  beforeAll(() => {
    process.env.REGISTER_DATA_DIR = folder
  })
  afterAll(() => {
    delete process.env.REGISTER_DATA_DIR
    rmSync(folder, { recursive: true })
  })

  /** The module as the next start of the app loads it. */
  const restart = () => {
    let restarted: typeof import('./kv-storage') | undefined
    jest.isolateModules(() => {
      restarted = require('./kv-storage')
    })
    return restarted!.kvStorage
  }

  test('values survive a restart', () => {
    restart().setString('themeMode', 'dark')
    expect(restart().getString('themeMode')).toBe('dark')
  })

  test('what a full disk refuses lasts as long as the app runs, and what fits again outlasts it', () => {
    const warn = jest.spyOn(console, 'warn').mockImplementation()
    const storage = restart()
    storage.setString('themeMode', 'dark')
    // Nothing can be written where a folder stands.
    renameSync(file, `${file}.aside`)
    mkdirSync(file)
    expect(storage.setJSON('themeMode', 'light')).toBe(false)
    expect(storage.getJSON('themeMode')).toBe('light')
    rmdirSync(file)
    renameSync(`${file}.aside`, file)
    expect(restart().getString('themeMode')).toBe('dark')
    expect(storage.setJSON('themeMode', 'light')).toBe(true)
    expect(restart().getJSON('themeMode')).toBe('light')
    expect(warn).toHaveBeenCalledTimes(1)
    warn.mockRestore()
  })

  test('a store that cannot be opened is replaced by memory', () => {
    writeFileSync(file, 'broken')
    const warn = jest.spyOn(console, 'warn').mockImplementation()
    const memory = restart()
    memory.setString('themeMode', 'light')
    expect(memory.getString('themeMode')).toBe('light')
    expect(warn).toHaveBeenCalledTimes(1)
    expect(restart().getString('themeMode')).toBeUndefined()
    warn.mockRestore()
  })
})
