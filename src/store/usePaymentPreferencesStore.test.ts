import { persistedStoreStorage } from '@/services/platform/kv-storage'

import { defaultPaymentPreferences as defaults } from '@/constants/payment-methods'
import { usePaymentPreferencesStore } from './usePaymentPreferencesStore'

const key = 'payment-preferences'
const store = () => usePaymentPreferencesStore.getState()
const copyOf = (preferences: unknown, version = 2) => JSON.stringify({ state: { preferences }, version })

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  store().resetToDefaults()
})
afterEach(() => jest.restoreAllMocks())

test.each([
  {
    why: 'one method switched off',
    copy: copyOf({ cash: { enabled: false } }),
    cash: { ...defaults.cash, enabled: false },
  },
  {
    why: 'a name of its own',
    copy: copyOf({ cash: { enabled: true, name: 'Notes' } }),
    cash: { ...defaults.cash, name: 'Notes' },
  },
  { why: 'an entry without a switch', copy: copyOf({ cash: { name: 'Notes' } }), cash: defaults.cash },
  { why: 'a method that is gone', copy: copyOf({ houseAccount: { enabled: true } }), cash: defaults.cash },
  { why: 'an earlier version', copy: copyOf({ cash: { enabled: false } }, 1), cash: defaults.cash },
  { why: 'no list', copy: copyOf('all'), cash: defaults.cash },
  { why: 'unreadable text', copy: '{"state":', cash: defaults.cash },
])('what is stored comes back, complete and without leftovers: $why', async ({ copy, cash }) => {
  await persistedStoreStorage.setItem(key, copy)
  await usePaymentPreferencesStore.persist.rehydrate()
  expect(store().preferences).toEqual({ ...defaults, cash })
})

test('a method that is switched off is offered no more, also after a restart', async () => {
  const countBefore = store().getTotalEnabledCount()
  store().togglePaymentMethod('tigoLipa')
  await usePaymentPreferencesStore.persist.rehydrate()
  expect(store().getTotalEnabledCount()).toBe(countBefore - 1)
  expect(
    store()
      .getEnabledLipaNambaProviders()
      .map(({ name }) => name),
  ).toEqual(['Voda Lipa', 'Airtel Lipa', 'Halotel', 'Selcom pay'])
  expect(store().getEnabledMainPaymentMethods()).toHaveLength(6)
  store().forceReset()
  await usePaymentPreferencesStore.persist.rehydrate()
  expect(store().preferences).toEqual(defaults)
})
