import { StyleSheet } from 'react-native'

import { Fonts } from '@/constants/Fonts'
import { FLEX, FONT_SIZE, MARGIN, PADDING } from '@/constants/layout'

/** What stands back behind title and fields, as colours of `ThemedText`. */
export const MUTED = { lightColor: '#64748B', darkColor: '#A1A1AA' }

/** Of `AuthButton` and the screen that offers the ways to sign up. */
export const authStyles = StyleSheet.create({
  scrollViewContent: { flexGrow: FLEX.one, paddingHorizontal: PADDING.lg },
  imageTitleContainer: { alignItems: 'center' },
  viewContainer: { justifyContent: 'center' },
  title: { fontFamily: Fonts.bold, marginTop: MARGIN.lg, marginBottom: MARGIN.xl },
  buttonText: { fontSize: FONT_SIZE.md },
  termsText: { textAlign: 'center', marginTop: MARGIN.xl },
  linkText: { textAlign: 'center' },
  alreadyHaveAccount: { alignItems: 'center', marginTop: MARGIN.xl },
})
