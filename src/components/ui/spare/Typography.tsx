/*
 * Offers a set of text components, each tied to one entry of a shared style table. `textStyle`
 * builds the entries, and two factories turn an entry's name into a component: `themed` colours it
 * from the palette, `coloured` leaves it the colour in its entry. Callers can still adjust a text,
 * since their `style` is applied last.
 */
import { StyleSheet, Text, type TextProps, type TextStyle } from 'react-native'
import type { PaletteColor } from '@/constants/Colors'
import { Fonts, FontWeights } from '@/constants/Fonts'
import { useThemeColor } from '@/hooks/theme/useThemeColor'

type Face = keyof typeof Fonts

/**
 * Face and weight are keys of two different maps and may be spelt differently, as in 'semiBold'
 * and 'semibold'. The numbers are size, line height and letter spacing: 36, 44, -0.3 is a 36 point
 * text on 44 point lines. `more` is spread last and so wins over the rest.
 */
function textStyle(
  face: Face,
  fontWeight: keyof typeof FontWeights,
  fontSize: number,
  lineHeight: number,
  letterSpacing: number,
  more?: TextStyle,
): TextStyle {
  return {
    fontFamily: Fonts[face],
    fontWeight: FontWeights[fontWeight],
    fontSize,
    lineHeight,
    letterSpacing,
    ...more,
  }
}

/**
 * Changes only how the text is drawn; the string passed in stays as it is.
 */
const upperCase: TextStyle = { textTransform: 'uppercase' }

/** Fixed sizes, the same on phones and tablets. */
export const TabletTextStyles = StyleSheet.create({
  appTitle: textStyle('black', 'black', 42, 50, -0.5),
  pageTitle: textStyle('bold', 'bold', 36, 44, -0.3),
  sectionTitle: textStyle('semiBold', 'semibold', 28, 36, -0.2),
  cardTitle: textStyle('semiBold', 'semibold', 22, 28, 0),
  subtitle: textStyle('medium', 'medium', 20, 26, 0),
  bodyLarge: textStyle('regular', 'normal', 18, 26, 0.1),
  bodyMedium: textStyle('regular', 'normal', 16, 24, 0.1),
  bodySmall: textStyle('regular', 'normal', 14, 20, 0.1),
  labelLarge: textStyle('medium', 'medium', 16, 22, 0.1),
  labelMedium: textStyle('medium', 'medium', 14, 20, 0.1),
  labelSmall: textStyle('medium', 'medium', 12, 16, 0.2),
  buttonLarge: textStyle('semiBold', 'semibold', 18, 22, 0.3, upperCase),
  buttonMedium: textStyle('medium', 'medium', 16, 20, 0.3, upperCase),
  buttonSmall: textStyle('medium', 'medium', 14, 18, 0.3, upperCase),
  captionLarge: textStyle('regular', 'normal', 14, 18, 0.2, { opacity: 0.8 }),
  captionMedium: textStyle('regular', 'normal', 12, 16, 0.2, { opacity: 0.8 }),
  captionSmall: textStyle('regular', 'normal', 10, 14, 0.3, { opacity: 0.7 }),
  numberLarge: textStyle('bold', 'bold', 32, 38, -0.2),
  numberMedium: textStyle('semiBold', 'semibold', 24, 30, 0),
  codeText: textStyle('spaceMono', 'normal', 14, 20, 0),
  errorText: textStyle('medium', 'medium', 14, 20, 0.1, { color: '#FF3B30' }),
  successText: textStyle('medium', 'medium', 14, 20, 0.1, { color: '#34C759' }),
  warningText: textStyle('medium', 'medium', 14, 20, 0.1, { color: '#FF9500' }),
  linkText: textStyle('medium', 'medium', 16, 22, 0.1, { textDecorationLine: 'underline' }),
})

/**
 * `lightColor` and `darkColor` take part only in components made by `themed`.
 */
interface TypographyProps extends TextProps {
  lightColor?: string
  darkColor?: string
}

/**
 * Makes a component, so call it once at module level. Called during a render, it would give a new
 * component type each time, and React would mount the text anew.
 */
function themed(name: keyof typeof TabletTextStyles, colorKey: PaletteColor = 'text') {
  return function Typography({ lightColor, darkColor, style, ...props }: TypographyProps) {
    const color = useThemeColor({ light: lightColor, dark: darkColor }, colorKey)
    // The order matters: the theme colour overrides one from the table, and the caller's `style`
    // overrides both.
    return <Text style={[TabletTextStyles[name], { color }, style]} {...props} />
  }
}

/** Keeps its colour in both modes. */
function coloured(name: keyof typeof TabletTextStyles) {
  // Accepts the two colour props, so that both kinds of component take the same props, but drops
  // them here to keep them from reaching `Text`.
  return function Typography({ lightColor: _light, darkColor: _dark, style, ...props }: TypographyProps) {
    return <Text style={[TabletTextStyles[name], style]} {...props} />
  }
}

export const AppTitle = themed('appTitle')
export const PageTitle = themed('pageTitle')
export const SectionTitle = themed('sectionTitle')
export const CardTitle = themed('cardTitle')
export const Subtitle = themed('subtitle')
export const BodyLarge = themed('bodyLarge')
export const BodyMedium = themed('bodyMedium')
export const BodySmall = themed('bodySmall')
export const LabelLarge = themed('labelLarge')
export const LabelMedium = themed('labelMedium')
export const LabelSmall = themed('labelSmall')
export const ButtonLarge = themed('buttonLarge')
export const ButtonMedium = themed('buttonMedium')
export const ButtonSmall = themed('buttonSmall')
/**
 * The captions look paler through the opacity in their entries, on top of the normal text colour.
 */
export const CaptionLarge = themed('captionLarge')
export const CaptionMedium = themed('captionMedium')
export const CaptionSmall = themed('captionSmall')
export const NumberLarge = themed('numberLarge')
export const NumberMedium = themed('numberMedium')
export const CodeText = themed('codeText')
/**
 * These three entries carry their own colour. Made with `themed`, they would lose it to the text
 * colour of the theme.
 */
export const ErrorText = coloured('errorText')
export const SuccessText = coloured('successText')
export const WarningText = coloured('warningText')
/**
 * The one component here that takes a palette colour other than 'text'. It only looks like a link:
 * the press handler must come from the caller.
 */
export const LinkText = themed('linkText', 'primary')
