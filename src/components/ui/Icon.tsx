import Ionicons from '@expo/vector-icons/Ionicons'

import { usePalette } from '@/hooks/theme/usePalette'

import type { GlyphName } from './glyph'
import { colorOf, type Tone } from './Label'

/** Decoration: what it means is said by the text or the control around it. */
export function Icon({ name, size = 20, tone = 'plain' }: { name: GlyphName; size?: number; tone?: Tone }) {
  return <Ionicons aria-hidden name={name} size={size} color={colorOf(tone, usePalette())} />
}
