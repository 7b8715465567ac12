import { useWindowDimensions } from 'react-native'
import type { SharedValue } from 'react-native-reanimated'

import { TextField } from '@/components/ui/form/TextField'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'

import type { SignUpSlide } from './sign-up-slides'

interface OnboardingSlideProps {
  item: SignUpSlide
  /** What a deck tells each of its slides; this one looks the same wherever it stands. */
  index?: number
  scrollX?: SharedValue<number>
}

/** One page of a deck. What is typed stays in its input. */
export function OnboardingSlide({ item }: OnboardingSlideProps) {
  const { width } = useWindowDimensions()
  return (
    <Column padding="lg" style={{ width }}>
      <Column gap="xs">
        <Label accessibilityRole="header" kind="display">
          {item.title}
        </Label>
        <Label>{item.description}</Label>
      </Column>
      <TextField
        label={item.title}
        placeholder={item.placeholder}
        keyboardType={item.keyboardType ?? 'default'}
      />
    </Column>
  )
}
