import type { FontSource } from 'expo-font'
import type { TextStyle } from 'react-native'

/** Lato has no medium and no semi-bold. The nearest weight takes their place. */
export const Fonts = {
  regular: 'Lato-Regular',
  light: 'Lato-Light',
  medium: 'Lato-Regular',
  semiBold: 'Lato-Bold',
  bold: 'Lato-Bold',
  extraBold: 'Lato-Black',
  black: 'Lato-Black',
  thin: 'Lato-Thin',
  extraLight: 'Lato-Light',
  italic: 'Lato-Italic',
  boldItalic: 'Lato-BoldItalic',
  lightItalic: 'Lato-LightItalic',
  spaceMono: 'SpaceMono-Regular',
  coinbase: 'Coinbase-Reg',
  roboto: 'Lato-Regular',
}

export const DEFAULT_FONT_FAMILY = Fonts.regular

export const FontWeights = {
  thin: '100',
  extraLight: '200',
  light: '300',
  normal: '400',
  medium: '500',
  semibold: '600',
  bold: '700',
  extrabold: '800',
  black: '900',
} as const

export const FontStyles = {
  heading: { fontFamily: Fonts.bold, fontWeight: FontWeights.bold },
  subheading: { fontFamily: Fonts.semiBold, fontWeight: FontWeights.semibold },
  body: { fontFamily: Fonts.regular, fontWeight: FontWeights.normal },
  bodyMedium: { fontFamily: Fonts.medium, fontWeight: FontWeights.medium },
  caption: { fontFamily: Fonts.light, fontWeight: FontWeights.light },
  button: { fontFamily: Fonts.medium, fontWeight: FontWeights.medium },
  emphasis: { fontFamily: Fonts.italic, fontWeight: FontWeights.normal, fontStyle: 'italic' },
  strong: { fontFamily: Fonts.bold, fontWeight: FontWeights.bold },
  display: { fontFamily: Fonts.black, fontWeight: FontWeights.black },
  mono: { fontFamily: Fonts.spaceMono, fontWeight: FontWeights.normal },
} satisfies Record<string, TextStyle>

export const FONT_ASSETS: Record<string, FontSource> = {
  'Lato-Thin': require('../../assets/fonts/Lato-Thin.ttf'),
  'Lato-ThinItalic': require('../../assets/fonts/Lato-ThinItalic.ttf'),
  'Lato-Light': require('../../assets/fonts/Lato-Light.ttf'),
  'Lato-LightItalic': require('../../assets/fonts/Lato-LightItalic.ttf'),
  'Lato-Regular': require('../../assets/fonts/Lato-Regular.ttf'),
  'Lato-Italic': require('../../assets/fonts/Lato-Italic.ttf'),
  'Lato-Bold': require('../../assets/fonts/Lato-Bold.ttf'),
  'Lato-BoldItalic': require('../../assets/fonts/Lato-BoldItalic.ttf'),
  'Lato-Black': require('../../assets/fonts/Lato-Black.ttf'),
  'Lato-BlackItalic': require('../../assets/fonts/Lato-BlackItalic.ttf'),
  'SpaceMono-Regular': require('../../assets/fonts/SpaceMono-Regular.ttf'),
  'Coinbase-Reg': require('../../assets/fonts/Coinbase-Reg.ttf'),
}
