import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { showFailure, showToast } from '@/services/domain/app-functions'
import { ThermalPrinterService } from '@/services/domain/printing'
import { KitchenAutoPrinter } from '@/services/domain/printing/kitchen-auto-printer'
import {
  buildSuccessReceiptHtml,
  type SuccessReceipt,
} from '@/services/domain/receipt-service/success-receipt-html'
import { showAlert } from '@/services/platform/device/alert'
import { sharePdf } from '@/services/platform/device/print'
import { useUserProfile } from '@/store/useAppStore'
import { useCurrentLocation } from '@/store/useLocationStore'

import { NO_PRINTER, tellTicketOutcome } from '@/components/payments/usePrintReceipt'

export type PaidInCash = Omit<SuccessReceipt, 'business' | 'now' | 'serverName'>

export function useCashPrinting(sale: PaidInCash) {
  const { reference, cartItems } = sale
  const formatMoney = useCurrencyFormatter()
  const business = useUserProfile()
  const location = useCurrentLocation()
  const ownerName = business?.username || 'Cashier'

  async function sharePage() {
    const page = { ...sale, business, serverName: ownerName, now: new Date() }
    if (await sharePdf(buildSuccessReceiptHtml(page, formatMoney))) showToast('PDF receipt generated')
  }
  const handlePrintPDF = () =>
    sharePage().catch((error) => {
      console.error('[CashPay] Error printing PDF:', error)
      showAlert('Print Error', 'Failed to generate PDF receipt. Please try again.')
    })

  async function printReceipt() {
    if (!(await ThermalPrinterService.hasConnectedPrinter())) {
      return showAlert(...NO_PRINTER, [
        { text: 'Cancel', style: 'cancel' },
        { text: 'Print PDF Instead', onPress: () => void handlePrintPDF() },
      ])
    }
    const { name, address_line_1, address_line_2, city, state_province, postal_code } = location ?? {}
    const phone = location?.phone || business?.mobile_number
    const address = [address_line_1, address_line_2, city, state_province, postal_code]
    const receipt = ThermalPrinterService.createReceiptDataFromPayment({
      ...sale,
      businessName: [business?.business_name || 'Business', name].filter(Boolean).join(' - '),
      businessAddress: [...address, phone && `Phone: ${phone}`].filter(Boolean).join(', '),
      ownerName,
      receiptNumber: reference,
      changeAmount: sale.change,
      discountAmount: sale.discount,
    })
    await ThermalPrinterService.printReceiptByFunction(receipt)
    showToast('Receipt printed successfully')
  }

  async function printTicket() {
    if (!(await ThermalPrinterService.hasConnectedPrinter())) return showAlert(...NO_PRINTER)
    if (cartItems.length === 0) return showAlert('No Items', 'There are no items to print on the ticket.')
    const result = await KitchenAutoPrinter.printForNewTicket(cartItems, {
      ticketId: reference,
      ticketName: `Ticket ${reference.slice(0, 6)}`,
      teamMemberName: business?.username || undefined,
    })
    tellTicketOutcome(result)
  }

  const telling = (failure: string, print: () => Promise<void>) => () =>
    print().catch((error) => {
      console.error(`[CashPay] ${failure}:`, error)
      showFailure(failure)
    })
  return {
    handlePrintReceipt: telling('Failed to print receipt', printReceipt),
    handlePrintTicket: telling('Failed to print ticket', printTicket),
  }
}
