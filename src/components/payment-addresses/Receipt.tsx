import { useEffect, useRef, useState } from 'react'

import { getCustomerFullName } from '@/components/customers/customer-texts'
import { Button } from '@/components/ui/Button'
import { DialogCard } from '@/components/ui/DialogCard'
import { TextField } from '@/components/ui/form/TextField'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { Page } from '@/components/ui/screen/Screen'
import { useSetPaymentCustomer } from '@/hooks/queries/useCustomerWrites'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { useIsOnline } from '@/hooks/useIsOnline'
import { usePOSCart } from '@/hooks/usePOSCart'
import type { ReceiptEntry } from '@/services/domain/receipt-service/receipt-email'
import { showAlert } from '@/services/platform/device/alert'
import type { CartCustomer } from '@/types/cart'

import { CustomerSelectionModal } from '@/components/payments/CustomerSelectionModal'

interface ReceiptProps {
  totalAmount: number
  /** The payments to which "Add Customer" adds the customer. */
  transactions: readonly Pick<ReceiptEntry, 'reference'>[]
  /** The host knows that the backend is out of reach. */
  offlineMode?: boolean
  /** Fails by throwing. */
  onSendEmailReceipt: (address: string) => Promise<void>
  onNewSale: () => void
  onCloseReceipt: () => void
}

/** In place of a form whose sale has gone through: is the receipt to be mailed? */
export function Receipt({ totalAmount, transactions, offlineMode, ...host }: ReceiptProps) {
  const formatMoney = useCurrencyFormatter()
  const clearCart = usePOSCart((cart) => cart.clearCart)
  const setCustomer = useSetPaymentCustomer(useIsOnline() && !offlineMode)
  const [open, setOpen] = useState<'email' | 'customers' | null>(null)
  const [address, setAddress] = useState('')
  const close = () => setOpen(null)

  // The mail may be sent after the cashier has left. The cart is the next customer's by then.
  const isShown = useRef(false)
  useEffect(() => {
    isShown.current = true
    return () => {
      isShown.current = false
    }
  }, [])
  function leave(onLeft: () => void) {
    if (!isShown.current) return
    clearCart()
    onLeft()
  }
  const handleNewSale = () => leave(host.onNewSale)
  const handleNoReceipt = () => leave(host.onCloseReceipt)
  const handleEmailReceipt = () => setOpen('email')

  async function send() {
    if (!address.trim()) return
    try {
      await host.onSendEmailReceipt(address.trim())
    } catch {
      return showAlert('Error', 'Failed to send email')
    }
    close()
    showAlert('Success', 'Receipt sent to your email')
    leave(host.onCloseReceipt)
  }

  function addCustomer(customer: CartCustomer) {
    close()
    setAddress((typed) => typed || customer.email || '')
    setCustomer.mutate({ customer, references: transactions.map(({ reference }) => reference) })
  }

  return (
    <Page>
      <Row between>
        <Button compact label="New Sale" onPress={handleNewSale} />
        <Button
          compact
          variant="secondary"
          label="Add Customer"
          loading={setCustomer.isPending}
          onPress={() => setOpen('customers')}
        />
      </Row>
      <Column gap="xs" padding="lg" style={{ alignItems: 'center' }}>
        <Icon name="checkmark-circle" size={72} tone="success" />
        <Label kind="display">No change</Label>
        <Label tone="muted">{`Out of ${formatMoney(totalAmount)}`}</Label>
        {setCustomer.isSuccess && <Label center>{getCustomerFullName(setCustomer.variables.customer)}</Label>}
      </Column>
      <Label tone="muted" center>
        How would you like your receipt?
      </Label>
      <Button variant="secondary" label="Email" onPress={handleEmailReceipt} />
      <Button variant="secondary" label="No receipt" onPress={handleNoReceipt} />

      <CustomerSelectionModal visible={open === 'customers'} onClose={close} onSelectCustomer={addCustomer} />
      <DialogCard
        visible={open === 'email'}
        title="Enter Email"
        description="Please enter your email address to receive the receipt"
        onBack={close}
      >
        <Column>
          <TextField
            autoFocus
            accessibilityLabel="Email address"
            keyboardType="email-address"
            autoCapitalize="none"
            autoCorrect={false}
            value={address}
            onChangeText={setAddress}
          />
          <Row>
            <Button fill variant="secondary" label="Cancel" onPress={close} />
            <Button fill label="Send" onPress={send} />
          </Row>
        </Column>
      </DialogCard>
    </Page>
  )
}
