import { StatusBar } from 'expo-status-bar'
import type { ReactElement, ReactNode } from 'react'
import { StyleSheet, View, type StyleProp, type TextStyle } from 'react-native'

import { AboveKeyboard } from '@/components/ui/AboveKeyboard'
import { KeyboardScrollView } from '@/components/ui/form/KeyboardScrollView'
import type { GlyphName } from '@/components/ui/glyph'
import { ThemedText } from '@/components/ui/ThemedText'
import { ThemedView } from '@/components/ui/ThemedView'
import { Fonts } from '@/constants/Fonts'
import { SPACE } from '@/constants/layout'
import { useAuthLayout } from '@/hooks/layout/useAuthLayout'
import { handleBack } from '@/services/domain/app-functions'

import { MUTED } from './auth-styles'
import { AuthScreenHeader } from './AuthScreenHeader'

interface AuthFormScreenProps {
  title: string
  titleStyle?: StyleProp<TextStyle>
  subtitle?: string
  children: ReactNode
  backIcon?: GlyphName
  onBack?: () => void
  headerRight?: ReactElement
  /** The least space below the form. */
  bottomInset?: number
}

/** The frame of the signed-out forms: one column under a bar that leads back. */
export function AuthFormScreen({
  title,
  titleStyle,
  subtitle,
  children,
  backIcon,
  onBack = handleBack,
  headerRight,
  bottomInset = SPACE.xxl,
}: AuthFormScreenProps) {
  const layout = useAuthLayout()
  const paddingBottom = Math.max(bottomInset, layout.insets.bottom + SPACE.lg)
  return (
    <ThemedView style={styles.screen}>
      {/* Light in both themes, as the ground that the root layout draws under it is always dark. */}
      <StatusBar hidden={false} style="light" />
      <AuthScreenHeader onBack={onBack} icon={backIcon} right={headerRight} />
      {/* The app reaches under the system bars, so Android does not shrink it for the keyboard. */}
      <AboveKeyboard>
        <KeyboardScrollView
          contentContainerStyle={{ paddingHorizontal: layout.contentPaddingHorizontal, paddingBottom }}
        >
          <View style={[styles.column, { maxWidth: layout.contentMaxWidth }]}>
            <ThemedText
              accessibilityRole="header"
              style={[styles.title, { fontSize: layout.titleFontSize }, titleStyle]}
            >
              {title}
            </ThemedText>
            {subtitle ? (
              <ThemedText {...MUTED} style={[styles.subtitle, { fontSize: layout.bodyFontSize }]}>
                {subtitle}
              </ThemedText>
            ) : null}
            {children}
          </View>
        </KeyboardScrollView>
      </AboveKeyboard>
    </ThemedView>
  )
}

const styles = StyleSheet.create({
  screen: { flex: 1 },
  column: { width: '100%', alignSelf: 'center' },
  title: { fontFamily: Fonts.extraBold, letterSpacing: -0.5, marginTop: 16, marginBottom: 20 },
  subtitle: { marginTop: -8, marginBottom: 24 },
})
