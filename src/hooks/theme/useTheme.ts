import { DarkTheme, DefaultTheme } from 'expo-router'
import { useEffect } from 'react'
import { Appearance } from 'react-native'
import { useStore } from 'zustand'
import { Colors, type Palette } from '@/constants/Colors'
import { useNetwork } from '@/services/platform/network-handler'
import { isReachableState } from '@/services/platform/online'
import { store, useThemeMode } from '@/store/app-state'

/** The navigators lay their ground beneath each screen that has not been drawn yet: another colour would flash up. */
const withGround = (theme: typeof DefaultTheme, { background }: Palette) => ({
  ...theme,
  colors: { ...theme.colors, background },
})
const THEMES = { light: withGround(DefaultTheme, Colors.light), dark: withGround(DarkTheme, Colors.dark) }

export function useTheme() {
  const mode = useThemeMode()
  const selectedMode = useStore(store, ({ theme }) => theme.selectedMode)
  const isReachable = isReachableState(useNetwork())

  useEffect(() => {
    const { loadTheme, updateEffectiveTheme } = store.getState()
    void loadTheme()
    if (selectedMode !== 'system') return
    const subscription = Appearance.addChangeListener(updateEffectiveTheme)
    return () => subscription.remove()
  }, [selectedMode])

  return {
    theme: THEMES[mode],
    mode,
    selectedMode,
    statusBarStyle: 'light' as const,
    // Red while offline, and until it is certain that the internet can be reached.
    statusBarBackgroundColor: isReachable ? '#000000' : '#D30000',
  }
}
