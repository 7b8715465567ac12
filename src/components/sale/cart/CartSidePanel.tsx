import { useEffect, useImperativeHandle, useState, type Ref } from 'react'
import { StyleSheet, View } from 'react-native'

import { NewCustomerModal } from '@/components/customers/NewCustomerModal'
import { PaymentMethodsModal } from '@/components/payments/PaymentMethodsModal'
import { type Action, ActionModal } from '@/components/ui/ActionModal'
import { GoodsScans } from '@/components/ui/form/ScanTarget'
import { useIsTopmost } from '@/components/ui/layers'
import { addScanLater, refuseScan, useSaleScans, useScans } from '@/components/ui/scans'
import { usePalette } from '@/hooks/theme/usePalette'
import { useIsInFront } from '@/hooks/useIsInFront'
import { usePOSCart } from '@/hooks/usePOSCart'
import { listCustomer } from '@/hooks/queries/useCustomers'
import { normalizePaymentContext } from '@/services/domain/cart/payment-context'
import { isRestaurantLike } from '@/services/domain/profile-service/business-profile'
import { showAlert } from '@/services/platform/device/alert'
import { appEvents } from '@/services/platform/events'
import { useNetwork } from '@/services/platform/network-handler'
import { isReachableState } from '@/services/platform/online'
import { useUserProfile } from '@/store/useAppStore'
import { useTerminalLocked } from '@/store/usePosRuntimePolicyStore'
import { useIsClockGateLocked } from '@/store/useTeamStore'
import type { CartCustomer, PaymentContext } from '@/types/cart'

import { CartContents } from './CartContents'
import { CartDiscountSheet } from './CartDiscountSheet'
import { CartItemModal } from './CartItemModal'
import { CartModal } from './CartModal'
import { CustomerPicker } from './CustomerPicker'
import { SaveTicketFlow } from './SaveTicketFlow'
import { useLineEditor } from './useLineEditor'
import { useSplitContinuation } from './useSplitContinuation'

export interface CartPanelHandle {
  present: () => void
  openCart: () => void
  closeCart: () => void
}

interface CartSidePanelProps {
  /** In panel mode; the modal is as wide as the screen. */
  width?: number
  /** Shows a short confirmation. */
  onToast?: (message: string) => void
  /** For codes that are scanned while the modal covers the sale screen. */
  onScan?: (code: string) => void
  displayMode?: 'panel' | 'modal'
  ref?: Ref<CartPanelHandle>
}

/** The sale in progress: beside the library, or over the whole screen of a phone. */
export function CartSidePanel({
  width = 320,
  onToast,
  onScan,
  displayMode = 'panel',
  ref,
}: CartSidePanelProps) {
  const { background, primary } = usePalette()
  const isReachable = isReachableState(useNetwork())
  const clearCart = usePOSCart((cart) => cart.clearCart)
  const setSelectedCustomer = usePOSCart((cart) => cart.setSelectedCustomer)
  const isRestaurant = isRestaurantLike(useUserProfile())

  const [isCartShown, setCartShown] = useState(false)
  const [isPickingCustomer, setPickingCustomer] = useState(false)
  const [sheet, setSheet] = useState<'actions' | 'discount' | 'new customer' | null>(null)
  const [payment, setPayment] = useState<PaymentContext | null>(null)
  const [isSavingTicket, setSavingTicket] = useState(false)
  const editor = useLineEditor()
  const closeSheet = () => setSheet(null)

  const openCart = () => setCartShown(true)
  const handleCloseModal = () => {
    setCartShown(false)
    setPickingCustomer(false)
  }
  useImperativeHandle(ref, () => ({ present: openCart, openCart, closeCart: handleCloseModal }))

  const collect = (context: PaymentContext) => {
    setPayment(context)
    handleCloseModal()
  }
  useSplitContinuation(collect)

  const isInFront = useIsInFront()
  // The PIN pad takes all keys.
  const isGateLocked = useIsClockGateLocked()
  const isTerminalLocked = useTerminalLocked()
  useScans(
    (code) => {
      if (payment) refuseScan('Not added: the sale is being paid.')
      else if (isSavingTicket) refuseScan('Not added: the order is being saved.')
      else addScanLater(code)
    },
    isInFront && !isGateLocked && !isTerminalLocked,
  )

  useEffect(() => appEvents.on('CUSTOMER_CREATED', listCustomer), [])

  const attach = (customer: CartCustomer) => {
    setSelectedCustomer(customer)
    setPickingCustomer(false)
  }
  const handleAddCustomer = () => {
    if (!isReachable) {
      return showAlert(
        'Offline Mode',
        "Creating customers requires an internet connection. Please try again when you're online.",
      )
    }
    setPickingCustomer(false)
    setSheet('new customer')
  }
  const handleClearCart = () => {
    clearCart()
    handleCloseModal()
  }

  const saveTicket: Action = {
    id: 'save-ticket',
    title: 'Save as ticket',
    icon: 'receipt-outline',
    onPress: () => setSavingTicket(true),
  }
  const handleTicketSaved = () => {
    setSavingTicket(false)
    handleCloseModal()
  }

  const contents = isPickingCustomer ? (
    <CustomerPicker onBack={() => setPickingCustomer(false)} onAdd={handleAddCustomer} onPick={attach} />
  ) : (
    <CartContents
      onClose={displayMode === 'modal' ? handleCloseModal : undefined}
      onActions={() => setSheet('actions')}
      onDiscount={() => setSheet('discount')}
      onEdit={editor.edit}
      onSend={isRestaurant ? saveTicket.onPress : undefined}
      onCharge={collect}
    />
  )
  return (
    <>
      {displayMode === 'modal' ? (
        <CartModal visible={isCartShown} onClose={handleCloseModal}>
          {contents}
          {onScan && <SaleScans onScan={onScan} />}
        </CartModal>
      ) : (
        <View style={[styles.panel, { width, backgroundColor: background }]}>{contents}</View>
      )}
      <ActionModal
        visible={sheet === 'actions'}
        onClose={closeSheet}
        title="Actions"
        actions={[
          {
            id: 'add-customer',
            title: 'Add customer',
            icon: 'person-add-outline',
            onPress: () => setPickingCustomer(true),
          },
          ...(isRestaurant ? [saveTicket] : []),
          {
            id: 'clear-cart',
            title: 'Clear the cart',
            icon: 'trash-outline',
            color: primary,
            onPress: handleClearCart,
          },
        ]}
      />
      <GoodsScans>
        <CartItemModal {...editor.sheet} />
        {sheet === 'discount' && <CartDiscountSheet onClose={closeSheet} />}
        {isSavingTicket && (
          <SaveTicketFlow
            onClose={() => setSavingTicket(false)}
            onSaved={handleTicketSaved}
            onToast={onToast}
          />
        )}
        <NewCustomerModal
          visible={sheet === 'new customer'}
          onClose={closeSheet}
          onCustomerCreated={setSelectedCustomer}
          onLeave={handleCloseModal}
        />
        {payment && (
          <PaymentMethodsModal
            visible
            {...normalizePaymentContext(payment)}
            onClose={() => setPayment(null)}
          />
        )}
      </GoodsScans>
    </>
  )
}

/** Scans still go into the sale while the modal covers its screen. */
function SaleScans({ onScan }: { onScan: (code: string) => void }) {
  useSaleScans(onScan, useIsTopmost())
  return null
}

const styles = StyleSheet.create({ panel: { flex: 1 } })
