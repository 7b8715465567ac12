import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { useBackAction } from '@/hooks/useBackAction'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { useUserProfile } from '@/store/useAppStore'

import { backToSale } from '@/components/payments/BackToSale'
import { type PaidInCash, useCashPrinting } from './useCashPrinting'

const handleNoReceipt = backToSale

/** The end of a cash sale whose success screen could not be opened. */
export function CashReceiptOptions({ sale }: { sale: PaidInCash }) {
  const formatMoney = useCurrencyFormatter()
  const { handlePrintReceipt, handlePrintTicket } = useCashPrinting(sale)
  const isFastFood = useUserProfile()?.business_type?.toLowerCase() === 'fast food'
  const isTablet = useIsTablet()
  const Buttons = isTablet ? Row : Column
  const look = { variant: 'secondary', fill: isTablet } as const
  useBackAction(handleNoReceipt)

  return (
    <Screen title="" actions={<Button compact label="New Sale" onPress={handleNoReceipt} />}>
      <Page>
        <Column gap="xs">
          <Label kind="title" center>
            Payment Successful
          </Label>
          <Label center>{`Cash Payment of ${formatMoney(sale.amount)}`}</Label>
          <Label tone="muted" center>
            via Cash
          </Label>
          {sale.change > 0 && <Label kind="title" center>{`Change: ${formatMoney(sale.change)}`}</Label>}
        </Column>
        <Label tone="muted" center>
          How would you like your receipt?
        </Label>
        <Buttons>
          <Button {...look} icon="print-outline" label="Print Receipt" onPress={handlePrintReceipt} />
          {isFastFood && (
            <Button {...look} icon="restaurant-outline" label="Print Ticket" onPress={handlePrintTicket} />
          )}
        </Buttons>
        <Button variant="secondary" label="No receipt" onPress={handleNoReceipt} />
      </Page>
    </Screen>
  )
}
