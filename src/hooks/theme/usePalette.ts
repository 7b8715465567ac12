import { createContext, use } from 'react'
import { useSelector } from 'react-redux'
import { Colors, type Palette } from '@/constants/Colors'
import { selectThemeMode } from '@/store/app-state/theme-slice'

/** Around a screen that looks the same in both themes. */
export const FixedPalette = createContext<Palette | null>(null)

/** The colours of the current theme, for parts that need nothing else of `useTheme`. */
export function usePalette(): Palette {
  const mode = useSelector(selectThemeMode)
  return use(FixedPalette) ?? Colors[mode]
}
