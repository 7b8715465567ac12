import Ionicons from '@expo/vector-icons/Ionicons'
import type { ReactNode } from 'react'
import { StyleSheet, View, type StyleProp, type TextStyle } from 'react-native'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'

export interface SheetHeaderProps {
  onClose: () => void
  /** What a screen reader calls the cross. */
  closeLabel?: string
  /** Of the cross alone: Back still calls `onClose`. */
  closeDisabled?: boolean
  title?: string
  subtitle?: string
  showBackButton?: boolean
  onBackPress?: () => void
  headerRightComponent?: ReactNode
  titleAlign?: 'center' | 'left'
  titleTextStyle?: StyleProp<TextStyle>
  subtitleTextStyle?: StyleProp<TextStyle>
  closeButtonBackgroundColor?: string
}

export function SheetHeader({
  isTablet,
  onClose,
  closeLabel = 'Close',
  closeDisabled,
  title,
  subtitle,
  showBackButton = false,
  onBackPress = onClose,
  headerRightComponent,
  titleAlign = 'center',
  titleTextStyle,
  subtitleTextStyle,
  closeButtonBackgroundColor,
}: SheetHeaderProps & { isTablet: boolean }) {
  const palette = usePalette()
  const isLeft = titleAlign === 'left'
  const slotWidth = isTablet && headerRightComponent ? 152 : 52

  return (
    <View style={[styles.header, { height: isTablet ? 64 : 56, borderBottomColor: palette.borderColor }]}>
      <View style={{ width: isTablet && isLeft ? 56 : slotWidth }}>
        <PressableOpacity
          accessibilityLabel={showBackButton ? 'Go back' : closeLabel}
          disabled={closeDisabled}
          onPress={showBackButton ? onBackPress : onClose}
          style={[
            styles.button,
            {
              borderRadius: isTablet ? 22 : 8,
              backgroundColor: closeButtonBackgroundColor ?? palette.modalMutedSurface,
            },
          ]}
        >
          <Ionicons
            name={showBackButton ? 'arrow-back' : 'close'}
            size={isTablet ? 28 : 22}
            color={palette.text}
          />
        </PressableOpacity>
      </View>
      <View style={[styles.titles, isLeft && styles.titlesLeft]}>
        {title ? (
          <ThemedText
            accessibilityRole="header"
            numberOfLines={1}
            style={[styles.title, !isTablet && styles.titlePhone, titleTextStyle]}
          >
            {title}
          </ThemedText>
        ) : null}
        {subtitle ? (
          <ThemedText numberOfLines={1} style={[styles.subtitle, subtitleTextStyle]}>
            {subtitle}
          </ThemedText>
        ) : null}
      </View>
      {/* At least as wide as the left slot, so that the title stays in the middle, and never cut off. */}
      <View style={[styles.right, { minWidth: slotWidth }]}>{headerRightComponent}</View>
    </View>
  )
}

const styles = StyleSheet.create({
  header: {
    flexDirection: 'row',
    alignItems: 'center',
    paddingHorizontal: 12,
    borderBottomWidth: StyleSheet.hairlineWidth,
  },
  button: { width: 44, height: 44, alignItems: 'center', justifyContent: 'center' },
  titles: { flex: 1, alignItems: 'center', marginHorizontal: 8, gap: 2 },
  titlesLeft: { alignItems: 'flex-start' },
  title: { fontSize: 18, fontFamily: Fonts.bold, textAlign: 'center' },
  titlePhone: { fontSize: 17, letterSpacing: 0 },
  subtitle: { fontSize: 13, opacity: 0.58, textAlign: 'center' },
  right: { alignItems: 'flex-end' },
})
