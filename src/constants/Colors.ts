const light = {
  primary: '#801cfc',
  secondary: '#1877F2',
  tertiary: '#00ff4e',
  purple: '#6200ff',
  text: '#000000',
  tint: '#0A2E36',
  white: '#ffffff',
  black: '#000000',
  error: '#ff0000',
  danger: '#c62828',
  success: '#15803d',
  warning: '#b45309',
  mutedText: '#666670',
  onPrimary: '#ffffff',
  outline: '#d4d4da',
  background: '#ffffff',
  backgroundSecondary: '#f5f5f5',
  backgroundOpacity: 'rgba(255,255,255, 0.5)',
  dialogBackdrop: 'rgba(255,255,255, 0.7)',
  modalBackdrop: 'rgba(0, 0, 0, 0.56)',
  modalSurface: '#ffffff',
  modalMutedSurface: '#f5f5f5',
  borderColor: '#f0f0f0',
  placeholderColor: '#cccccc',
  button: '#f2f2f2',
  bottomSheetBackground: '#ffffff',
  inputBackground: '#f9f9f9',
  shinyButton: '#ffffff',
  shinyButtonBorderColor: '#D9DBF1',
  shinyButtonBackground: '#ffffff50',
}

export type Palette = typeof light
export type PaletteColor = keyof Palette

const dark: Palette = {
  primary: '#007AFF',
  secondary: '#1877F2',
  tertiary: '#00ff4e',
  purple: '#6200ff',
  text: '#ffffff',
  tint: '#0A2E36',
  white: '#ffffff',
  black: '#000000',
  error: '#ff0000',
  danger: '#ff6b6b',
  success: '#4ade80',
  warning: '#fbbf24',
  mutedText: '#a1a1aa',
  onPrimary: '#ffffff',
  outline: '#48484e',
  background: '#121212',
  backgroundSecondary: '#000000',
  backgroundOpacity: 'rgba(0, 0, 0, 0.5)',
  dialogBackdrop: 'rgba(0, 0, 0, 0.7)',
  modalBackdrop: 'rgba(0, 0, 0, 0.68)',
  modalSurface: '#1c1c1e',
  modalMutedSurface: '#2c2c2e',
  borderColor: '#333333',
  placeholderColor: '#666666',
  button: '#222222',
  bottomSheetBackground: '#222222',
  inputBackground: '#111111',
  shinyButton: '#ffffff',
  shinyButtonBorderColor: '#D9DBF1',
  shinyButtonBackground: '#00000050',
}

/** Appending two hexadecimal digits to a six-digit colour makes it translucent. */
export const Colors = { light, dark }

/** The same in both modes, where `primary` is not. */
export const BRAND_ACCENT = light.primary
