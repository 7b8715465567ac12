import { configureStore } from '@reduxjs/toolkit'
import { adsSlice } from './ads-slice'
import { searchSlice } from './search-slice'
import { rememberThemeMode, themeSlice } from './theme-slice'

/** The app state container. It keeps nothing across restarts; the theme stores its own choice. */
export const store = configureStore({
  reducer: { theme: themeSlice.reducer, search: searchSlice.reducer, admob: adsSlice.reducer },
  middleware: (defaults) => defaults().concat(rememberThemeMode),
})
