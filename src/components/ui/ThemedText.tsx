import { StyleSheet, Text, type TextProps } from 'react-native'
import { Fonts, FontStyles } from '@/constants/Fonts'
import { FONT_SIZE } from '@/constants/layout'
import { useThemeColor } from '@/hooks/theme/useThemeColor'

const types = StyleSheet.create({
  default: { fontSize: FONT_SIZE.md, fontWeight: 'normal', fontFamily: Fonts.regular },
  defaultSemiBold: { fontSize: FONT_SIZE.lg, fontWeight: '600', fontFamily: Fonts.semiBold },
  title: { fontSize: FONT_SIZE.xxxl, fontWeight: 'bold', fontFamily: Fonts.bold },
  subtitle: { fontSize: FONT_SIZE.xxl, fontWeight: 'bold', fontFamily: Fonts.bold },
  link: {
    fontSize: FONT_SIZE.md,
    fontWeight: 'bold',
    fontFamily: Fonts.regular,
    textDecorationLine: 'underline',
  },
  ...FontStyles,
})

export interface ThemedTextProps extends TextProps {
  /** Those from `heading` on set no size. */
  type?: keyof typeof types
  lightColor?: string
  darkColor?: string
}

export function ThemedText({ style, lightColor, darkColor, type = 'default', ...props }: ThemedTextProps) {
  const color = useThemeColor({ light: lightColor, dark: darkColor }, 'text')
  return <Text style={[{ color }, types[type], style]} {...props} />
}

type StyledTextProps = Omit<ThemedTextProps, 'type'>

export const HeadingText = (props: StyledTextProps) => <ThemedText type="heading" {...props} />
export const SubheadingText = (props: StyledTextProps) => <ThemedText type="subheading" {...props} />
export const BodyText = (props: StyledTextProps) => <ThemedText type="body" {...props} />
export const CaptionText = (props: StyledTextProps) => <ThemedText type="caption" {...props} />
export const ButtonText = (props: StyledTextProps) => <ThemedText type="button" {...props} />
export const EmphasisText = (props: StyledTextProps) => <ThemedText type="emphasis" {...props} />
export const StrongText = (props: StyledTextProps) => <ThemedText type="strong" {...props} />
export const DisplayText = (props: StyledTextProps) => <ThemedText type="display" {...props} />
export const MonoText = (props: StyledTextProps) => <ThemedText type="mono" {...props} />
