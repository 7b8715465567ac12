import { StyleSheet } from 'react-native'
import Animated from 'react-native-reanimated'

import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { springIn } from '@/components/ui/motion'
import { RotatingLoader } from '@/components/ui/RotatingLoader'
import { Screen } from '@/components/ui/screen/Screen'
import { usePalette } from '@/hooks/theme/usePalette'
import { useBackAction } from '@/hooks/useBackAction'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'

interface TenderStatusProps {
  tendered: number
  change?: number
  isRecorded?: boolean
}

/** In place of a form while its payment is recorded. There is no way back from here. */
export function TenderStatus({ tendered, change = 0, isRecorded }: TenderStatusProps) {
  const formatMoney = useCurrencyFormatter()
  const { primary } = usePalette()
  useBackAction(() => undefined)
  return (
    <Screen>
      <Column fill padding="lg" role="status" aria-live="polite" style={styles.middle}>
        <Label kind="display" center>
          {change > 0 ? `Change: ${formatMoney(change)}` : 'No change'}
        </Label>
        <Label tone="muted">{`Out of ${formatMoney(tendered)}`}</Label>
        {isRecorded ? (
          <Animated.View style={springIn}>
            <Icon name="checkmark-circle" size={72} tone="success" />
          </Animated.View>
        ) : (
          <RotatingLoader size={72} color={primary} />
        )}
        <Label kind="heading">{isRecorded ? 'Recorded' : 'Recording'}</Label>
      </Column>
    </Screen>
  )
}

const styles = StyleSheet.create({ middle: { alignItems: 'center', justifyContent: 'center' } })
