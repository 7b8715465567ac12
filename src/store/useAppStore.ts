/*
 * Joins five slices into one persisted store and derives the hooks that components use from it.
 * The whole state is written to storage as JSON, which drops the functions; on the way back,
 * `merge` lays the stored values over the current state, which still has its actions. Signing out
 * replaces everything with the initial state. Components subscribe through the hooks below, while
 * code outside them reads `useAppStore.getState()`.
 */
import { create } from 'zustand'
import { createJSONStorage, persist } from 'zustand/middleware'
import { useShallow } from 'zustand/react/shallow'
import { persistedStoreStorage } from '@/services/platform/kv-storage'
import { resetAtSignOut } from '@/store/account-stores'
import { type CartSlice, createCartSlice } from '@/store/app-store-slices/cart-slice'
import { createFiltersSlice, type FiltersSlice } from '@/store/app-store-slices/filters-slice'
import { createInterfaceSlice, type InterfaceSlice } from '@/store/app-store-slices/interface-slice'
import { createProfileSlice, type ProfileSlice } from '@/store/app-store-slices/profile-slice'
import { createRecordsSlice, type RecordsSlice } from '@/store/app-store-slices/records-slice'

/**
 * The slices are spread into one object, so a member name may occur in only one of them: a later
 * slice would overwrite an earlier one. Their `set` merges into the whole store.
 */
export type AppStore = ProfileSlice & InterfaceSlice & FiltersSlice & CartSlice & RecordsSlice

/**
 * The business that is signed in, its currency, and what the screens share. The stored copy arrives shortly
 * after the start: until then everybody reads the defaults.
 */
export const useAppStore = create<AppStore>()(
  persist(
    (...store) => ({
      ...createProfileSlice(...store),
      ...createInterfaceSlice(...store),
      ...createFiltersSlice(...store),
      ...createCartSlice(...store),
      ...createRecordsSlice(...store),
    }),
    {
      name: 'dunox-app-storage',
      storage: createJSONStorage(() => persistedStoreStorage),
      // If the app was closed during the wizard, a flag that stayed set would keep the register from loading its data.
      merge: (stored, current) => ({
        ...current,
        ...(stored as Partial<AppStore>),
        isOnboardingLoading: false,
      }),
    },
  ),
)

// All of it: the recent items and the filters are the account's too, and the next change would store them again.
resetAtSignOut(() => useAppStore.setState(useAppStore.getInitialState(), true), useAppStore)

/**
 * Makes a hook that subscribes to a single member. The component renders again only when that
 * member is no longer identical, not at each change of the store.
 */
const member = <Name extends keyof AppStore>(name: Name) =>
  function useMember() {
    return useAppStore((state) => state[name])
  }

/**
 * Makes a hook that returns several members as one object. The selector builds a new object at
 * each run; `useShallow` hands back the previous one as long as every member is identical. Without
 * it, each run would look like a change.
 */
const members = <Name extends keyof AppStore>(...names: Name[]) =>
  function useMembers() {
    return useAppStore(
      useShallow(
        (state) => Object.fromEntries(names.map((name) => [name, state[name]])) as Pick<AppStore, Name>,
      ),
    )
  }

/**
 * Null also before the stored copy has arrived, so null alone does not prove that there is no
 * profile.
 */
export const useUserProfile = member('userProfile')
export const useProfileLoadingStatus = member('profileLoadingStatus')
export const useProfileError = member('profileError')
/**
 * The profile slice has no setter for the currency: it changes along with the profile, and falls
 * back to the default when the profile is dropped.
 */
export const useCurrencyCode = member('currencyCode')
export const useCurrencySymbol = member('currencySymbol')
export const useHasCompletedOnboarding = member('hasCompletedOnboarding')
/**
 * False after a restart whatever was stored, while `isFoundingBusiness` below comes back as it
 * was.
 */
export const useIsOnboardingLoading = member('isOnboardingLoading')
export const useIsFoundingBusiness = member('isFoundingBusiness')
export const useSetUserProfile = member('setUserProfile')
export const useSetProfileLoadingStatus = member('setProfileLoadingStatus')
export const useSetProfileError = member('setProfileError')
export const useClearUserProfile = member('clearUserProfile')
export const useSetHasCompletedOnboarding = member('setHasCompletedOnboarding')
export const useSetIsOnboardingLoading = member('setIsOnboardingLoading')

export const useUIState = member('ui')
export const useFilters = member('filters')
export const useCart = member('cart')
/**
 * `updatePreferences` replaces the object, so a component that reads only the language also
 * renders again when the page size changes.
 */
export const usePreferences = member('preferences')
/**
 * Holds at most ten items, and adding one already listed changes only the order and that item's
 * data.
 */
export const useRecentItems = member('recentItems')
export const useOfflineQueue = member('offlineQueue')

/**
 * The hooks for actions return functions that are not stored, and the state put back at sign-out
 * has the same ones.
 */
export const useSetLoading = member('setLoading')
export const useSetActiveTab = member('setActiveTab')
export const useToggleSidebar = member('toggleSidebar')
export const useSetTheme = member('setTheme')
export const useAddNotification = member('addNotification')
export const useMarkNotificationRead = member('markNotificationRead')
export const useClearNotifications = member('clearNotifications')

export const useSetSearchQuery = member('setSearchQuery')
export const useSetSelectedCategory = member('setSelectedCategory')
export const useSetIncludeInactive = member('setIncludeInactive')
export const useSetSortBy = member('setSortBy')
export const useSetSortOrder = member('setSortOrder')
export const useResetFilters = member('resetFilters')

export const useAddToCart = member('addToCart')
export const useRemoveFromCart = member('removeFromCart')
export const useUpdateCartItemQuantity = member('updateCartItemQuantity')
export const useClearCart = member('clearCart')
export const useSetCustomer = member('setCustomer')
export const useSetDiscount = member('setDiscount')
export const useSetCartNotes = member('setCartNotes')
export const useSetPaymentMethod = member('setPaymentMethod')
/**
 * Returns the function and not the total. A component that shows the total must also subscribe to
 * the cart, with `useCart`, or it will not render again when a line changes.
 */
export const useGetCartTotal = member('getCartTotal')
export const useGetCartItemCount = member('getCartItemCount')

/**
 * The names are fixed when the module loads. As long as the actions stay the same, so does the
 * returned object, which can therefore stand in a dependency list.
 */
export const useUIActions = members(
  'setLoading',
  'setActiveTab',
  'toggleSidebar',
  'setTheme',
  'addNotification',
  'markNotificationRead',
  'clearNotifications',
)

export const useFilterActions = members(
  'setSearchQuery',
  'setSelectedCategory',
  'setIncludeInactive',
  'setSortBy',
  'setSortOrder',
  'resetFilters',
)

/**
 * The last two are reads, to be called at the moment the value is needed; subscribing to them does
 * not follow the cart.
 */
export const useCartActions = members(
  'addToCart',
  'removeFromCart',
  'updateCartItemQuantity',
  'clearCart',
  'setCustomer',
  'setDiscount',
  'setCartNotes',
  'setPaymentMethod',
  'getCartTotal',
  'getCartItemCount',
)
