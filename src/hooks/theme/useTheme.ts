import { DarkTheme, DefaultTheme } from 'expo-router'
import { useEffect } from 'react'
import { Appearance } from 'react-native'
import { useStore } from 'zustand'
import { useNetwork } from '@/services/platform/network-handler'
import { isReachableState } from '@/services/platform/online'
import { store, useThemeMode } from '@/store/app-state'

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
    theme: mode === 'dark' ? DarkTheme : DefaultTheme,
    mode,
    selectedMode,
    statusBarStyle: 'light' as const,
    // Red while offline, and until it is certain that the internet can be reached.
    statusBarBackgroundColor: isReachable ? '#000000' : '#D30000',
  }
}
