import { asyncStore } from '@/services/platform/device/async-store'
import { clearFastStoreKeys, kvStorage } from '@/services/platform/kv-storage'
import { store } from './index'

const { loadTheme, setThemeMode } = store.getState()

beforeEach(async () => {
  setThemeMode('system')
  clearFastStoreKeys(['themeMode'])
  await asyncStore.removeItem('themeMode')
})

test.each([
  { why: 'nothing stored follows the device', selectedMode: 'system', mode: 'light' },
  { why: 'a stored mode holds', fast: 'dark', selectedMode: 'dark', mode: 'dark', stored: 'dark' },
  {
    why: 'an earlier version’s choice moves over',
    older: 'dark',
    selectedMode: 'dark',
    mode: 'dark',
    stored: 'dark',
  },
  { why: 'what is no mode is dropped', fast: 'blue', selectedMode: 'system', mode: 'light' },
])('loadTheme: $why', async ({ fast, older, selectedMode, mode, stored }) => {
  if (fast) kvStorage.setString('themeMode', fast)
  if (older) await asyncStore.setItem('themeMode', older)
  await loadTheme()
  expect(store.getState().theme).toEqual({ selectedMode, mode })
  expect(kvStorage.getString('themeMode')).toBe(stored)
})

test('a choice is stored at once, and "system" needs no entry', () => {
  setThemeMode('dark')
  expect(kvStorage.getString('themeMode')).toBe('dark')
  setThemeMode('system')
  expect(kvStorage.getString('themeMode')).toBeUndefined()
})
