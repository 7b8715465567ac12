import type { Ref } from 'react'
import { View, type ViewProps } from 'react-native'
import { useThemeColor } from '@/hooks/theme/useThemeColor'

export interface ThemedViewProps extends ViewProps {
  ref?: Ref<View>
  lightColor?: string
  darkColor?: string
}

export function ThemedView({ style, lightColor, darkColor, ...props }: ThemedViewProps) {
  const backgroundColor = useThemeColor({ light: lightColor, dark: darkColor }, 'background')
  return <View style={[{ backgroundColor }, style]} {...props} />
}
