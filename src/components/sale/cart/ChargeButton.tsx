import { StyleSheet } from 'react-native'

import { PasscodeOverrideModal } from '@/components/team/PasscodeOverrideModal'
import { Button } from '@/components/ui/Button'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'

import { useCartDue } from './useCartDue'
import type { useCharge } from './useCharge'

/** Dimmed for those who may not charge: a press tells them why. */
export function ChargeButton({ isRefused, handleChargePress, pad }: ReturnType<typeof useCharge>) {
  const formatMoney = useCurrencyFormatter()
  const { due } = useCartDue()
  return (
    <>
      <Button
        fill
        height={56}
        label={`Charge ${formatMoney(due)}`}
        onPress={handleChargePress}
        style={isRefused && styles.refused}
      />
      <PasscodeOverrideModal {...pad} />
    </>
  )
}

const styles = StyleSheet.create({ refused: { opacity: 0.45 } })
