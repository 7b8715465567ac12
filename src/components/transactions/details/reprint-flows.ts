import { ThermalPrinterService } from '@/services/domain/printing'
import { saveReceiptRecord } from '@/services/domain/receipt-service/receipt-records'
import {
  generateBriefReceipt,
  generateReceiptForPayment,
  printStoredReceipt,
} from '@/services/domain/transactions/reprints'
import { showAlert } from '@/services/platform/device/alert'
import { printersUnavailableReason } from '@/services/platform/device/printer-support'
import { sharePdf } from '@/services/platform/device/print'
import type { TransactionRecord } from '@/types/transaction'
import { messageOf } from '@/utils/errors'

// One press is one print: nothing here is tried again by itself. None of these throws, and none waits for the
// backend to take its record.

const reasonOf = (error: unknown) => messageOf(error, 'Unknown error')

// The transactions tab

const print_source = 'transactions_screen'

export async function handleReprintPDF(payment: TransactionRecord): Promise<void> {
  try {
    await sharePdf(await generateReceiptForPayment(payment))
    void saveReceiptRecord(payment.id, 'reprint', 'pdf', {
      reprint_method: 'pdf_export',
      reprint_timestamp: new Date().toISOString(),
      print_source,
      pdf_generation: true,
    })
  } catch (error) {
    console.error('[Transactions] Error generating PDF:', error)
    showAlert(
      'Print Error',
      'Failed to generate PDF receipt. Please try again or contact support if the issue persists.',
    )
  }
}

/** True when it has printed. */
export async function handleReprintReceipt(payment: TransactionRecord): Promise<boolean> {
  const offerPdf = (title: string, message: string) =>
    showAlert(title, message, [
      { text: 'Cancel', style: 'cancel' },
      { text: 'Print PDF', onPress: () => void handleReprintPDF(payment) },
    ])
  const record = { reprint_method: 'thermal_printer', print_source }
  try {
    if (!(await ThermalPrinterService.hasConnectedPrinter())) {
      offerPdf(
        'No Printer Connected',
        printersUnavailableReason ?? 'Please connect a thermal printer first, or print as PDF instead.',
      )
      return false
    }
    await printStoredReceipt(payment, {
      paymentMethod: payment.payment_method,
      paymentType: payment.api_source,
    })
    void saveReceiptRecord(payment.id, 'reprint', 'thermal', {
      ...record,
      reprint_timestamp: new Date().toISOString(),
      printer_type: 'thermal',
    })
    return true
  } catch (error) {
    console.error('[Transactions] Error reprinting receipt:', error)
    const reason = reasonOf(error)
    void saveReceiptRecord(
      payment.id,
      'reprint',
      'thermal',
      { ...record, error_details: reason },
      'failed',
      reason,
    )
    offerPdf(
      'Print Error',
      `Failed to reprint receipt to thermal printer: ${reason}\n\nWould you like to print a PDF instead?`,
    )
    return false
  }
}

// The info sheet

/** True when it has printed. It leaves no record. */
export async function handlePrintReceipt(payment: TransactionRecord): Promise<boolean> {
  try {
    if (!(await ThermalPrinterService.hasConnectedPrinter())) {
      showAlert(
        'No Printer Connected',
        printersUnavailableReason ??
          'Please connect a thermal printer first. Go to Settings > Printers to add your thermal printer.',
      )
      return false
    }
    const paymentMethod = payment.payment_method || payment.api_source
    await printStoredReceipt(payment, { paymentMethod, paymentType: payment.product })
    return true
  } catch (error) {
    showAlert('Print Error', `Failed to print receipt to thermal printer: ${reasonOf(error)}`)
    return false
  }
}

// The detail screen

async function printThermal(payment: TransactionRecord): Promise<true> {
  if (!(await ThermalPrinterService.hasConnectedPrinter())) throw new Error('No thermal printer connected')
  await printStoredReceipt(payment, { paymentMethod: payment.payment_method, paymentType: payment.product })
  return true
}

export async function reprintAs(
  format: 'thermal' | 'pdf',
  payment: TransactionRecord,
  formatMoney: (amount: number) => string,
): Promise<void> {
  const isPdf = format === 'pdf'
  try {
    const isDone = await (isPdf
      ? sharePdf(await generateBriefReceipt(payment, formatMoney))
      : printThermal(payment))
    void saveReceiptRecord(payment.id, 'reprint', format, {
      method: isPdf ? 'pdf_export' : 'thermal_printer',
    })
    // A browser's own dialog tells what became of the page.
    if (isDone) showAlert('Success', 'Receipt printed successfully')
  } catch (error) {
    showAlert('Print Error', `Failed to print receipt: ${reasonOf(error)}`)
  }
}
