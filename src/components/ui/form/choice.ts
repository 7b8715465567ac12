import type { ReactNode } from 'react'

import type { GlyphName } from '@/components/ui/glyph'

/** One of the values that a field or a picker offers. */
export interface Choice<Value> {
  value: Value
  label: string
  detail?: string
  /** Before the label in a picker: an avatar, a flag. */
  leading?: ReactNode
  /** Above the label of a segment. */
  icon?: GlyphName
  /** After the label of a chip. */
  count?: number
}

/** The list with the value taken out when it is in it, else added at its end. */
export const toggled = <Value>(values: readonly Value[], value: Value): Value[] =>
  values.includes(value) ? values.filter((other) => other !== value) : [...values, value]
