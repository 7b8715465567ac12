import { Appearance } from 'react-native'
import type { StateCreator } from 'zustand'
import { kvStorage, migrateLegacyStorageKeys } from '@/services/platform/kv-storage'

const STORAGE_KEY = 'themeMode'
const MODES = ['light', 'dark', 'system'] as const

export type ThemeMode = (typeof MODES)[number]
export type EffectiveThemeMode = Exclude<ThemeMode, 'system'>

export interface ThemeSlice {
  theme: { selectedMode: ThemeMode; mode: EffectiveThemeMode }

  /** The choice is stored in the step that applies it, so that the two never disagree. */
  setThemeMode(value: unknown): void
  /** To be called when the device's appearance has changed. */
  updateEffectiveTheme(): void
  loadTheme(): Promise<void>
}

export const isThemeMode = (value: unknown): value is ThemeMode => MODES.some((mode) => mode === value)

export function resolveThemeMode(mode: ThemeMode): EffectiveThemeMode {
  if (mode !== 'system') return mode
  return Appearance.getColorScheme() === 'dark' ? 'dark' : 'light'
}

export const themeSlice: StateCreator<ThemeSlice> = (set, get) => {
  const apply = (selectedMode: ThemeMode) =>
    set({ theme: { selectedMode, mode: resolveThemeMode(selectedMode) } })

  return {
    theme: { selectedMode: 'system', mode: 'light' },

    setThemeMode: (value) => {
      const selectedMode = isThemeMode(value) ? value : 'system'
      if (selectedMode === 'system') kvStorage.remove(STORAGE_KEY)
      else kvStorage.setString(STORAGE_KEY, selectedMode)
      apply(selectedMode)
    },
    updateEffectiveTheme: () => apply(get().theme.selectedMode),
    loadTheme: async () => {
      let stored: string | undefined
      try {
        await migrateLegacyStorageKeys([STORAGE_KEY])
        stored = kvStorage.getString(STORAGE_KEY)
      } catch (error) {
        console.warn('Failed to load saved theme mode:', error)
      }
      get().setThemeMode(stored)
    },
  }
}
