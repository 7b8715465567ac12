import type { ReactNode } from 'react'
import { StyleSheet, View, type Role } from 'react-native'

import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'

interface PickerSectionProps {
  title: string
  /** At the right of the title. */
  hint?: string
  role?: Role
  children: ReactNode
}

export function PickerSection({ title, hint, role, children }: PickerSectionProps) {
  return (
    <View role={role} aria-label={role && title} style={styles.section}>
      <View style={styles.header}>
        <ThemedText accessibilityRole="header" style={styles.title}>
          {title}
        </ThemedText>
        {hint ? <ThemedText style={styles.hint}>{hint}</ThemedText> : null}
      </View>
      {children}
    </View>
  )
}

const styles = StyleSheet.create({
  section: { gap: 8 },
  header: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  title: { flex: 1, fontSize: 14, lineHeight: 20, fontFamily: Fonts.bold },
  hint: { fontSize: 13, lineHeight: 18, opacity: 0.65 },
})
