import { DarkTheme, DefaultTheme } from 'expo-router'
import { useEffect } from 'react'
import { Appearance } from 'react-native'
import { useDispatch, useSelector } from 'react-redux'
import { useNetwork } from '@/services/platform/network-handler'
import { isReachableState } from '@/services/platform/online'
import {
  loadTheme,
  selectSelectedThemeMode,
  selectThemeMode,
  updateEffectiveTheme,
} from '@/store/app-state/theme-slice'

export function useTheme() {
  const dispatch = useDispatch()
  const mode = useSelector(selectThemeMode)
  const selectedMode = useSelector(selectSelectedThemeMode)
  const isReachable = isReachableState(useNetwork())

  useEffect(() => {
    void loadTheme(dispatch)
    if (selectedMode !== 'system') return
    const subscription = Appearance.addChangeListener(() => dispatch(updateEffectiveTheme()))
    return () => subscription.remove()
  }, [dispatch, selectedMode])

  return {
    theme: mode === 'dark' ? DarkTheme : DefaultTheme,
    mode,
    selectedMode,
    statusBarStyle: 'light' as const,
    // Red while offline, and until it is certain that the internet can be reached.
    statusBarBackgroundColor: isReachable ? '#000000' : '#D30000',
  }
}
