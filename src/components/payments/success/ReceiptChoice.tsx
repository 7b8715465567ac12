/*
 * Offers what can be done with a paid sale: print its receipt, print its kitchen ticket or look at
 * its loyalty points. The kind of business and the split store decide which buttons are there, and
 * usePrintReceipt does the printing for the same recording. A ticket is offered to a restaurant or
 * during a split; loyalty only when neither holds and the sale has a customer.
 */
import { router } from 'expo-router'

import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import type { Recording } from '@/services/app/checkout/recording'
import { showToast } from '@/services/domain/app-functions'
import { isRestaurantLike } from '@/services/domain/profile-service/business-profile'
import { useUserProfile } from '@/store/useAppStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'

import { paymentTrace } from '../payment-flow'
import { usePrintReceipt } from '../usePrintReceipt'

/** `paymentId` is the backend's, once it has the sale. */
export function ReceiptChoice({ recording, paymentId }: { recording: Recording; paymentId?: number }) {
  const { handlePrintReceipt, handlePrintTicket } = usePrintReceipt(recording)
  const isRestaurant = isRestaurantLike(useUserProfile())
  const isSplit = useSplitPaymentStore((split) => split.isActive)
  const isTablet = useIsTablet()
  // The name starts with a capital because JSX would take a lower-case one for a built-in element.
  const Buttons = isTablet ? Row : Column
  const look = { variant: 'secondary', fill: isTablet, height: 60 } as const
  const { customerId, amount: lastPaid } = recording.handedOver

  function handleViewLoyaltyQualification() {
    // Read at the press, so a sale that was recorded after the last render counts. Without one,
    // the amount handed over serves: after parts of 2.5 and 2, that is 4.5 with the sale and 2
    // without.
    const { amount = lastPaid } = recording.progress.getState().sale ?? {}
    paymentTrace('view_loyalty_qualification_clicked', { paymentId, amount })
    if (paymentId)
      router.push({ pathname: '/(auth)/(modals)/loyalty-qualification', params: { paymentId, amount } })
    else showToast('Loyalty details are not ready yet. Please try again.', true, 'red')
  }

  return (
    <Column>
      <Label tone="muted" center>
        How would you like your receipt?
      </Label>
      <Buttons>
        <Button {...look} icon="print-outline" label="Print Receipt" onPress={handlePrintReceipt} />
        {(isRestaurant || isSplit) && (
          <Button {...look} icon="restaurant-outline" label="Print Ticket" onPress={handlePrintTicket} />
        )}
      </Buttons>
      {!isRestaurant && !isSplit && Boolean(customerId) && (
        <Button
          variant="secondary"
          icon="gift-outline"
          label="View Loyalty Qualification"
          onPress={handleViewLoyaltyQualification}
        />
      )}
    </Column>
  )
}
