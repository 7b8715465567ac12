import { useIsShown } from '@/hooks/useIsShown'
import { describePayment } from '@/services/app/checkout/describe-payment'
import { showFailure, showToast } from '@/services/domain/app-functions'
import { findTicketIdOf } from '@/services/domain/cart/ticket-payment'
import { nameSale } from '@/services/domain/cart/whose-payment'
import { ThermalPrinterService } from '@/services/domain/printing'
import { KitchenAutoPrinter } from '@/services/domain/printing/kitchen-auto-printer'
import type { RecordedPayment } from '@/services/domain/payments/payment-record'
import { buildSuccessReceiptHtml } from '@/services/domain/receipt-service/receipt-layouts'
import { receiptNumberOf } from '@/services/domain/receipt-service/receipt-number'
import { printReceipt } from '@/services/domain/receipt-service/sold-receipt'
import { showAlert } from '@/services/platform/device/alert'
import { sharePdf } from '@/services/platform/device/print'
import { useUserProfile } from '@/store/useAppStore'
import { useCurrentLocation } from '@/store/useLocationStore'
import { printedAddressOf } from '@/utils/location-names'

import { NO_PRINTER, tellTicketOutcome } from '@/components/payments/usePrintReceipt'

export type PaidInCash = Parameters<typeof describePayment>[0] & { payment: RecordedPayment }

export function useCashPrinting(sale: PaidInCash) {
  const { payment, cartItems } = sale
  const { reference } = payment
  const business = useUserProfile()
  const location = useCurrentLocation()
  const isShown = useIsShown()

  /** The receipt, with the location's name and contact. */
  async function describe() {
    const receipt = await describePayment(sale, { ...sale, reference })
    return {
      ...receipt,
      businessName: [receipt.businessName, location?.name].filter(Boolean).join(' - '),
      businessAddress: printedAddressOf(location) || receipt.businessAddress,
      businessPhone: location?.phone || receipt.businessPhone,
    }
  }

  async function sharePage() {
    if (await sharePdf(buildSuccessReceiptHtml(await describe()))) showToast('PDF receipt generated')
  }
  const handlePrintPDF = () =>
    sharePage().catch((error) => {
      console.error('[CashPay] Error printing PDF:', error)
      showAlert('Print Error', 'Failed to generate PDF receipt. Please try again.')
    })

  async function printThermal() {
    if (!(await ThermalPrinterService.hasConnectedPrinter())) {
      return showAlert(...NO_PRINTER, [
        { text: 'Cancel', style: 'cancel' },
        { text: 'Print PDF Instead', onPress: () => void handlePrintPDF() },
      ])
    }
    await printReceipt(await describe())
    showToast('Receipt printed successfully')
  }

  async function printTicket() {
    if (!(await ThermalPrinterService.hasConnectedPrinter())) return showAlert(...NO_PRINTER)
    if (cartItems.length === 0) return showAlert('No Items', 'There are no items to print on the ticket.')
    const meta = {
      ticketId: findTicketIdOf(cartItems) ?? reference,
      ticketCode: receiptNumberOf(reference),
      ticketName: `Ticket ${receiptNumberOf(reference)}`,
      teamMemberName: business?.username || undefined,
    }
    const result = await KitchenAutoPrinter.printWholeOrder(cartItems, meta)
    tellTicketOutcome(result, isShown() ? undefined : await nameSale(cartItems))
  }

  const telling = (failure: string, print: () => Promise<void>) => () =>
    print().catch((error) => {
      console.error(`[CashPay] ${failure}:`, error)
      showFailure(failure)
    })
  return {
    handlePrintReceipt: telling('Failed to print receipt', printThermal),
    handlePrintTicket: telling('Failed to print ticket', printTicket),
  }
}
