import { Colors, type PaletteColor } from '@/constants/Colors'
import { useThemeMode } from '@/store/app-state'

/** The palette's colour in the current mode, unless the caller gives one for that mode. */
export function useThemeColor(overrides: { light?: string; dark?: string }, color: PaletteColor): string {
  const mode = useThemeMode()
  return overrides[mode] || Colors[mode][color]
}
