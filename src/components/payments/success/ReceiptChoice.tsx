import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import type { Recording } from '@/services/app/checkout/recording'
import { isRestaurantLike } from '@/services/domain/profile-service/business-profile'
import { useUserProfile } from '@/store/useAppStore'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'

import { usePrintReceipt } from './usePrintReceipt'

export function ReceiptChoice({ recording }: { recording: Recording }) {
  const { handlePrintReceipt, handlePrintTicket } = usePrintReceipt(recording)
  const isRestaurant = isRestaurantLike(useUserProfile())
  const isSplit = useSplitPaymentStore((split) => split.isActive)
  const isTablet = useIsTablet()
  const Buttons = isTablet ? Row : Column
  const look = { variant: 'secondary', fill: isTablet, height: 60 } as const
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
    </Column>
  )
}
