/*
 * Prints the receipt or the kitchen ticket of a recording and tells the cashier how it went. A
 * receipt goes to the thermal printer, and the PDF page takes over where printers are unavailable,
 * none is connected or the print fails. A ticket has no such substitute, so its problems are only
 * told. Both read the sale from the recording's progress when they need it, and both ask at the
 * end whether the screen is still shown, to decide if the notice must name the sale.
 */
import { useIsShown } from '@/hooks/useIsShown'
import { describePayment } from '@/services/app/checkout/describe-payment'
import { printKitchenTicket, savePrintRecord } from '@/services/app/checkout/print-sale'
import type { Recording } from '@/services/app/checkout/recording'
import { showFailure, showToast } from '@/services/domain/app-functions'
import { nameSale, titleFor } from '@/services/domain/cart/whose-payment'
import { ThermalPrinterService } from '@/services/domain/printing'
import type { KitchenPrintResult } from '@/services/domain/printing/kitchen-auto-printer'
import {
  describePrintFailure,
  describeUnprinted,
} from '@/services/domain/printing/kitchen-auto-printer/failure-text'
import { buildSuccessReceiptHtml } from '@/services/domain/receipt-service/receipt-layouts'
import { printReceipt } from '@/services/domain/receipt-service/sold-receipt'
import { showAlert } from '@/services/platform/device/alert'
import { sharePdf } from '@/services/platform/device/print'
import { printersUnavailableReason } from '@/services/platform/device/printer-support'

/**
 * As a constant pair it can be spread into offerPdf as title and message.
 */
export const NO_PRINTER = [
  'No Printer Connected',
  'Please connect a thermal printer first. Go to Settings > Printers to add your thermal printer.',
] as const

/**
 * A skipped ticket is no failure: it was either sent before or has no lines. The name is used only
 * when the ticket could not be printed.
 */
export function tellTicketOutcome(result: KitchenPrintResult, name?: string): void {
  if (result.status === 'printed') showToast('Ticket sent to printer')
  else if (result.status !== 'skipped') showFailure(describeUnprinted(result, name))
  else if (result.reason === 'duplicate') showToast('Ticket was already sent to printer')
  else showToast('No items to print on the ticket')
}

/** A print goes on when the cashier has left for the next sale, and its outcome is told there. */
export function usePrintReceipt({ handedOver, progress }: Recording) {
  // Reads the progress at each call. A sale that arrives after the render is thus on the receipt.
  const describe = () => describePayment(handedOver, progress.getState().sale)
  const isShown = useIsShown()
  /** If the cashier has gone on to the next sale, a notice names the one that it is about. */
  const nameIfLeft = async () => (isShown() ? undefined : nameSale(handedOver.cartItems))

  async function sharePage() {
    // A browser's own dialog tells what became of the page.
    if (await sharePdf(buildSuccessReceiptHtml(await describe()))) showToast('PDF receipt generated')
  }

  const handlePrintPDF = () =>
    sharePage().catch((error) => {
      console.error('[PaymentSuccess] Error printing PDF:', error)
      showFailure('Failed to generate PDF receipt')
    })

  async function offerPdf(title: string, message: string, label: string) {
    // Asked when the alert is due and not at the press, since the cashier may leave during the
    // print. The title then becomes, for example, '2 × Tea: Thermal print failed'.
    const name = await nameIfLeft()
    showAlert(name ? titleFor(name, title) : title, message, [
      { text: 'Cancel', style: 'cancel' },
      { text: label, onPress: () => void handlePrintPDF() },
    ])
  }

  async function printThermal() {
    if (!(await ThermalPrinterService.hasConnectedPrinter()))
      return offerPdf(...NO_PRINTER, 'Print PDF Instead')
    // An empty transactionId falls back to the orderId as well, because || passes over an empty
    // string.
    await printReceipt(await describe(), handedOver.transactionId || handedOver.orderId)
    // Read anew: the backend may have answered during the print.
    void savePrintRecord(progress.getState())
    // The record is not awaited, so the cashier hears of the print without waiting for it to be
    // stored.
    showToast('Receipt printed successfully')
  }

  function handlePrintReceipt() {
    if (printersUnavailableReason) return handlePrintPDF()
    // Catches whatever printThermal throws. The lines after the failed print are not reached, so
    // there is neither a print record nor a notice of success.
    return printThermal().catch((error) => {
      console.error('[PaymentSuccess] Error in print process:', error)
      return offerPdf(
        'Thermal print failed',
        'Could not print on the thermal printer. You can print/share the HTML/PDF receipt instead.',
        'Print PDF',
      )
    })
  }

  async function printTicket() {
    // The reason why printers are unavailable, if there is one, tells more than the advice to
    // connect one.
    if (!(await ThermalPrinterService.hasConnectedPrinter()))
      return showAlert(NO_PRINTER[0], printersUnavailableReason ?? NO_PRINTER[1])
    const result = await printKitchenTicket(handedOver, progress.getState().sale)
    tellTicketOutcome(result, await nameIfLeft())
  }

  const handlePrintTicket = () =>
    printTicket().catch(async (error) => {
      console.error('[PaymentSuccess] Error printing ticket:', error)
      // Only a thrown error comes here; a print that ends with a result, even a bad one, is told
      // by tellTicketOutcome.
      showFailure(describePrintFailure([], await nameIfLeft()))
    })

  return { handlePrintReceipt, handlePrintTicket }
}
