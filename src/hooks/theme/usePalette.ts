import { createContext, use } from 'react'
import { Colors, type Palette } from '@/constants/Colors'
import { useThemeMode } from '@/store/app-state'

/** Around a screen that looks the same in both themes. */
export const FixedPalette = createContext<Palette | null>(null)

/** The colours of the current theme, for parts that need nothing else of `useTheme`. */
export function usePalette(): Palette {
  const mode = useThemeMode()
  return use(FixedPalette) ?? Colors[mode]
}
