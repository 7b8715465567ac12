import { StyleSheet, View } from 'react-native'

import { Button } from '@/components/ui/Button'
import { usePOSCart } from '@/hooks/usePOSCart'
import type { PaymentContext } from '@/types/cart'

import { AttachedCustomer } from './AttachedCustomer'
import { CartHeader } from './CartHeader'
import { CartLines } from './CartLines'
import { CartSummary } from './CartSummary'
import { ChargeButton } from './ChargeButton'
import { UnfinishedSale } from './UnfinishedSale'
import { useCharge } from './useCharge'

interface CartContentsProps {
  onClose?: () => void
  onActions: () => void
  onDiscount: () => void
  onEdit: (lineId: string) => void
  /** Only in shops that use tickets. */
  onSend?: () => void
  onCharge: (payment: PaymentContext) => void
}

export function CartContents({
  onClose,
  onActions,
  onDiscount,
  onEdit,
  onSend,
  onCharge,
}: CartContentsProps) {
  const hasLines = usePOSCart((cart) => cart.items.length > 0)
  const charge = useCharge(onCharge)
  /** Gives up a charge that is being prepared: its payment sheet would come up over what is opened. */
  const instead =
    <Args extends unknown[]>(open: (...args: Args) => void) =>
    (...args: Args) => {
      charge.giveUp()
      open(...args)
    }
  return (
    <>
      <CartHeader onClose={onClose} onActions={instead(onActions)} />
      {!hasLines && <UnfinishedSale />}
      {hasLines && (
        <View style={styles.sale}>
          <AttachedCustomer />
          <View style={styles.lines}>
            <CartLines onEdit={instead(onEdit)} />
          </View>
          <CartSummary onDiscount={instead(onDiscount)} />
          <View style={styles.bar}>
            {onSend && <Button variant="secondary" label="Send" height={56} onPress={instead(onSend)} />}
            <ChargeButton {...charge} />
          </View>
        </View>
      )}
    </>
  )
}

const styles = StyleSheet.create({
  sale: { flex: 1 },
  lines: { flex: 1 },
  bar: { flexDirection: 'row', gap: 12, paddingTop: 8, paddingBottom: 12, paddingHorizontal: 16 },
})
