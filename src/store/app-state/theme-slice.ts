import { createSlice, type Dispatch, type Middleware, type PayloadAction } from '@reduxjs/toolkit'
import { Appearance } from 'react-native'
import { kvStorage, migrateLegacyStorageKeys } from '@/services/platform/kv-storage'

const STORAGE_KEY = 'themeMode'
const MODES = ['light', 'dark', 'system'] as const

export type ThemeMode = (typeof MODES)[number]
export type EffectiveThemeMode = Exclude<ThemeMode, 'system'>

export interface ThemeState {
  selectedMode: ThemeMode
  mode: EffectiveThemeMode
}

export const isThemeMode = (value: unknown): value is ThemeMode => MODES.some((mode) => mode === value)

export function resolveThemeMode(mode: ThemeMode): EffectiveThemeMode {
  if (mode !== 'system') return mode
  return Appearance.getColorScheme() === 'dark' ? 'dark' : 'light'
}

const initialState: ThemeState = { selectedMode: 'system', mode: 'light' }

export const themeSlice = createSlice({
  name: 'theme',
  initialState,
  reducers: {
    setThemeMode: {
      prepare: (value: unknown) => {
        const selectedMode = isThemeMode(value) ? value : 'system'
        return { payload: { selectedMode, mode: resolveThemeMode(selectedMode) } }
      },
      reducer: (_state, { payload }: PayloadAction<ThemeState>) => payload,
    },
    updateEffectiveTheme: {
      prepare: () => ({ payload: resolveThemeMode('system') }),
      reducer: (state, { payload }: PayloadAction<EffectiveThemeMode>) => {
        if (state.selectedMode === 'system') state.mode = payload
      },
    },
  },
})

export const { setThemeMode, updateEffectiveTheme } = themeSlice.actions

/** The choice is stored in the step that applies it, so that the two never disagree. */
export const rememberThemeMode: Middleware = () => (next) => (action) => {
  if (setThemeMode.match(action)) {
    const { selectedMode } = action.payload
    if (selectedMode === 'system') kvStorage.remove(STORAGE_KEY)
    else kvStorage.setString(STORAGE_KEY, selectedMode)
  }
  return next(action)
}

export async function loadTheme(dispatch: Dispatch) {
  let stored: string | undefined
  try {
    await migrateLegacyStorageKeys([STORAGE_KEY])
    stored = kvStorage.getString(STORAGE_KEY)
  } catch (error) {
    console.warn('Failed to load saved theme mode:', error)
  }
  dispatch(setThemeMode(stored))
}

interface WithTheme {
  theme?: ThemeState
}

export const selectThemeMode = (state: WithTheme) => state.theme?.mode ?? 'light'
export const selectSelectedThemeMode = (state: WithTheme) => state.theme?.selectedMode ?? 'system'
