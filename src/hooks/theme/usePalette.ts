import { useSelector } from 'react-redux'
import { Colors } from '@/constants/Colors'
import { selectThemeMode } from '@/store/app-state/theme-slice'

/** The colours of the current theme, for parts that need nothing else of `useTheme`. */
export const usePalette = () => Colors[useSelector(selectThemeMode)]
