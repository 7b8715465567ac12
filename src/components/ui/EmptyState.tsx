import Ionicons from '@expo/vector-icons/Ionicons'
import { StyleSheet, View, type StyleProp, type ViewStyle } from 'react-native'
import { Button } from '@/components/ui/Button'
import type { GlyphName } from '@/components/ui/glyph'
import { ThemedText } from '@/components/ui/ThemedText'
import { Colors } from '@/constants/Colors'
import { Fonts } from '@/constants/Fonts'
import { SPACE } from '@/constants/layout'
import { useThemeMode } from '@/store/app-state'

const CIRCLE_COLOR = { light: 'rgba(99, 102, 241, 0.08)', dark: '#2D3748' }

interface EmptyStateProps {
  title: string
  subtitle?: string
  iconName?: GlyphName
  iconSize?: number
  iconColor?: string
  /** The button is drawn only when it has a label and something to do. */
  actionLabel?: string
  onAction?: () => unknown
  actionIcon?: GlyphName
  style?: StyleProp<ViewStyle>
}

export function EmptyState({
  title,
  subtitle,
  iconName = 'document-text-outline',
  iconSize = 36,
  iconColor,
  actionLabel,
  onAction,
  actionIcon = 'add',
  style,
}: EmptyStateProps) {
  const mode = useThemeMode()
  return (
    <View style={[styles.block, style]}>
      <View style={[styles.circle, { backgroundColor: CIRCLE_COLOR[mode] }]}>
        <Ionicons name={iconName} size={iconSize} color={iconColor ?? Colors[mode].primary} />
      </View>
      <ThemedText style={styles.title}>{title}</ThemedText>
      {subtitle ? (
        <ThemedText style={[styles.subtitle, { color: Colors[mode].mutedText }]}>{subtitle}</ThemedText>
      ) : null}
      {actionLabel && onAction ? (
        <Button compact icon={actionIcon} label={actionLabel} onPress={onAction} style={styles.action} />
      ) : null}
    </View>
  )
}

const styles = StyleSheet.create({
  block: {
    alignItems: 'center',
    justifyContent: 'center',
    paddingHorizontal: SPACE.xl,
    paddingVertical: 1.5 * SPACE.xxl,
    marginHorizontal: 16,
    marginVertical: 20,
  },
  circle: {
    width: 72,
    height: 72,
    borderRadius: 36,
    marginBottom: 16,
    alignItems: 'center',
    justifyContent: 'center',
  },
  title: { marginBottom: 8, fontSize: 18, fontFamily: Fonts.bold, textAlign: 'center' },
  subtitle: { maxWidth: 300, fontSize: 14, lineHeight: 20, textAlign: 'center' },
  action: { marginTop: 20, paddingHorizontal: 20 },
})
