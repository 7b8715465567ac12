/*
 * Tests the app store as its users see it: the currency that follows the profile, the copy that
 * survives a restart, the recent items and the cart. The store is a single shared object, so each
 * test begins from its initial state.
 */
import { persistedStoreStorage } from '@/services/platform/kv-storage'
import type { BusinessProfile } from '@/types/profile'
import { formatCurrency } from './format-currency'
import { useAppStore } from './useAppStore'

const app = useAppStore.getState
/**
 * Only the country matters to the currency, so the cast stands in for the other fields.
 */
const profileIn = (country_id: string | null) => ({ id: 'owner', country_id }) as BusinessProfile

// With `true` the state is replaced and not merged, so nothing of the previous test remains.
beforeEach(() => useAppStore.setState(useAppStore.getInitialState(), true))

// Lower-case 'tz' matches no country and gets the default, just as null does.
test.each([
  { country: 'TZ', code: 'TZS', text: 'Sh5.00' },
  { country: 'HR', code: 'EUR', text: '€5.00' },
  { country: 'tz', code: 'USD', text: '$5.00' },
  { country: null, code: 'USD', text: '$5.00' },
])('a business in $country is paid in $code', ({ country, code, text }) => {
  app().setUserProfile(profileIn(country))
  expect(app().currencyCode).toBe(code)
  expect(formatCurrency(5)).toBe(text)
})

test('without a profile the currency is the default again', () => {
  app().setUserProfile(profileIn('TZ'))
  app().setHasCompletedOnboarding(true)
  // An error drops the profile but not the finished onboarding; only the clearing below takes that
  // back.
  app().setProfileError('No connection')
  expect(app()).toMatchObject({
    userProfile: null,
    profileLoadingStatus: 'error',
    hasCompletedOnboarding: true,
  })
  expect(formatCurrency(5)).toBe('$5.00')

  app().clearUserProfile()
  expect(app()).toMatchObject({
    profileError: null,
    profileLoadingStatus: 'idle',
    hasCompletedOnboarding: false,
  })
})

test('a restart brings everything back but a wizard that was saving', async () => {
  app().setUserProfile(profileIn('KE'))
  app().setSearchQuery('tea')
  app().setIsOnboardingLoading(true)
  // Read before the reset, because that reset is itself written to storage and would overwrite the
  // copy. It is put back before `rehydrate` reads it.
  const copy = (await persistedStoreStorage.getItem('dunox-app-storage'))!

  useAppStore.setState(useAppStore.getInitialState(), true)
  await persistedStoreStorage.setItem('dunox-app-storage', copy)
  await useAppStore.persist.rehydrate()

  expect(app()).toMatchObject({
    currencyCode: 'KES',
    filters: { searchQuery: 'tea' },
    isOnboardingLoading: false,
  })
  // JSON holds no functions, so the actions must come from the current state when the two are
  // merged.
  expect(app().setSearchQuery).toBeInstanceOf(Function)
})

test('the latest ten items are remembered, each once', () => {
  // The eleventh item pushes out '1'. Adding '5' again then moves it to the front, and '2' stays.
  for (let id = 1; id <= 11; id += 1) app().addRecentItem({ id: String(id) })
  app().addRecentItem({ id: '5' })
  expect(app().recentItems.map(({ id }) => id)).toEqual(['5', '11', '10', '9', '8', '7', '6', '4', '3', '2'])
})

test('cart lines are kept apart by variation', () => {
  const tea = { id: 'tea', price: 3 }
  const large = { id: 'large', name: 'Large', price: 5 }
  app().addToCart(tea)
  app().addToCart(tea, large, 2)
  app().addToCart(tea, large)
  // One plain tea at 3 and three large at 5: 4 items, 3 + 15 = 18.
  expect([app().getCartItemCount(), app().getCartTotal()]).toEqual([4, 18])

  app().updateCartItemQuantity('tea', 1, 'large')
  // Without a variation id only the plain line goes, and the large one stays.
  app().removeFromCart('tea')
  expect(app().cart.items).toMatchObject([{ variation_id: 'large', quantity: 1, totalPrice: 5 }])
})
