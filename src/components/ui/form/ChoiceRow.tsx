import type { ReactNode } from 'react'
import { StyleSheet } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { usePalette } from '@/hooks/theme/usePalette'

interface ChoiceRowProps {
  /** What a screen reader says: all that the row shows. */
  label: string
  role: 'radio' | 'checkbox'
  isChosen: boolean
  isDimmed?: boolean
  onPress: () => void
  children: ReactNode
}

/** One of several to choose from, outlined and tinted when it is chosen. */
export function ChoiceRow({ label, role, isChosen, isDimmed = false, onPress, children }: ChoiceRowProps) {
  const { primary, borderColor } = usePalette()
  return (
    <PressableOpacity
      accessibilityRole={role}
      accessibilityLabel={label}
      aria-checked={isChosen}
      onPress={onPress}
      style={[
        styles.row,
        isChosen ? { borderColor: primary, backgroundColor: `${primary}1a` } : { borderColor },
        isDimmed && styles.dimmed,
      ]}
    >
      {children}
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({
  row: {
    minHeight: 56,
    flexDirection: 'row',
    alignItems: 'center',
    gap: 12,
    paddingHorizontal: 14,
    paddingVertical: 8,
    borderWidth: 1.5,
    borderRadius: 12,
    borderCurve: 'continuous',
  },
  dimmed: { opacity: 0.5 },
})
