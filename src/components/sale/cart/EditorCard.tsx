import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'

interface EditorCardProps {
  title: string
  /** At the right of the title. */
  hint?: string
  /** Opens what changes the card. */
  action?: { label: string; onPress: () => void }
  children: ReactNode
}

/** What a card says in plain words. */
export const CardText = ({ children }: { children: string }) => (
  <ThemedText style={styles.text}>{children}</ThemedText>
)

export function EditorCard({ title, hint, action, children }: EditorCardProps) {
  const { borderColor, primary, text } = usePalette()
  return (
    <View style={[styles.card, { borderColor }]}>
      <View style={styles.header}>
        <ThemedText accessibilityRole="header" style={styles.title}>
          {title}
        </ThemedText>
        {hint ? <ThemedText style={[styles.hint, { color: `${text}99` }]}>{hint}</ThemedText> : null}
        {action && (
          <PressableOpacity
            accessibilityLabel={`${action.label} ${title.toLowerCase()}`}
            hitSlop={12}
            onPress={action.onPress}
          >
            <ThemedText style={[styles.action, { color: primary }]}>{action.label}</ThemedText>
          </PressableOpacity>
        )}
      </View>
      {children}
    </View>
  )
}

const styles = StyleSheet.create({
  card: { gap: 12, padding: 16, borderWidth: 1, borderRadius: 14, borderCurve: 'continuous' },
  header: { flexDirection: 'row', alignItems: 'center', gap: 12 },
  title: { flex: 1, fontSize: 16, lineHeight: 22, fontFamily: Fonts.bold },
  hint: { fontSize: 13, lineHeight: 18 },
  action: { fontSize: 15, lineHeight: 20, fontFamily: Fonts.bold },
  text: { fontSize: 15, lineHeight: 21, opacity: 0.7 },
})
