import { useSelector } from 'react-redux'
import { Colors, type PaletteColor } from '@/constants/Colors'
import { selectThemeMode } from '@/store/app-state/theme-slice'

/** The palette's colour in the current mode, unless the caller gives one for that mode. */
export function useThemeColor(overrides: { light?: string; dark?: string }, color: PaletteColor): string {
  const mode = useSelector(selectThemeMode)
  return overrides[mode] || Colors[mode][color]
}
