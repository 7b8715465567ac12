import { StyleSheet } from 'react-native'

import { PasscodeOverrideModal } from '@/components/team/PasscodeOverrideModal'
import { Button } from '@/components/ui/Button'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePOSCart } from '@/hooks/usePOSCart'

import type { useCharge } from './useCharge'

/** Dimmed for those who may not charge: a press tells them why. */
export function ChargeButton({ isRefused, handleChargePress, pad }: ReturnType<typeof useCharge>) {
  const formatMoney = useCurrencyFormatter()
  const total = usePOSCart((cart) => cart.total)
  return (
    <>
      <Button
        fill
        height={56}
        label={`Charge ${formatMoney(total)}`}
        onPress={handleChargePress}
        style={isRefused && styles.refused}
      />
      <PasscodeOverrideModal {...pad} />
    </>
  )
}

const styles = StyleSheet.create({ refused: { opacity: 0.45 } })
