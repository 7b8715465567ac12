import { StyleSheet, View } from 'react-native'

import { IconButton } from '@/components/ui/IconButton'
import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'
import { SPACE, TOUCH_SIZE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

interface StepHeaderProps {
  /** From 0. */
  step: number
  count: number
  onBack: () => void
}

export function StepHeader({ step, count, onBack }: StepHeaderProps) {
  const { primary, outline } = usePalette()
  return (
    <Row between style={styles.header}>
      <View style={styles.side}>
        {step > 0 && <IconButton icon="arrow-back" label="Go back" onPress={onBack} />}
      </View>
      <Row aria-hidden gap="sm">
        {Array.from({ length: count }, (_, dot) => (
          <View
            key={dot}
            style={[
              styles.dot,
              dot === step ? { width: 24, backgroundColor: primary } : { backgroundColor: outline },
            ]}
          />
        ))}
      </Row>
      <Label figure center kind="strong" tone="muted" style={styles.side}>
        {`${step + 1}/${count}`}
      </Label>
    </Row>
  )
}

const styles = StyleSheet.create({
  header: { minHeight: 60, paddingHorizontal: SPACE.lg },
  side: { minWidth: TOUCH_SIZE },
  dot: { width: 8, height: 8, borderRadius: 4 },
})
