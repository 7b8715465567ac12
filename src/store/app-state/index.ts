import { createStore, useStore } from 'zustand'
import { adsSlice, type AdsSlice } from './ads-slice'
import { searchSlice, type SearchSlice } from './search-slice'
import { themeSlice, type ThemeSlice } from './theme-slice'

/** The app state container. It keeps nothing across restarts; the theme stores its own choice. */
export const store = createStore<ThemeSlice & SearchSlice & AdsSlice>()((...container) => ({
  ...themeSlice(...container),
  ...searchSlice(...container),
  ...adsSlice(...container),
}))

export const useThemeMode = () => useStore(store, ({ theme }) => theme.mode)
