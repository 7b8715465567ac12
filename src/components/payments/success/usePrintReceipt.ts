/*
 * Builds the receipt page of a payment and passes it to the device's PDF sharing. The handler
 * wraps the work in a busy flag and turns a failure into a notice, so its caller gets no
 * rejection.
 */
import { useState } from 'react'

import { Colors } from '@/constants/Colors'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { showToast } from '@/services/domain/app-functions'
import { sharePdf } from '@/services/platform/device/print'
import { useUserProfile } from '@/store/useAppStore'

import { buildSuccessReceiptHtml } from '@/services/domain/receipt-service/success-receipt-html'
import type { HandedOverPayment, RecordedSale } from '@/services/app/checkout/record-payment'
import { resolvePaymentServerName } from '@/services/app/checkout/server-name'

/** For the customer: the whole sale, or what was paid now while more is due. */
export function usePrintReceipt(handedOver: HandedOverPayment, sale?: RecordedSale) {
  const formatMoney = useCurrencyFormatter()
  const business = useUserProfile()
  const [isPrinting, setPrinting] = useState(false)

  async function print() {
    const serverName = await resolvePaymentServerName(sale?.payment ?? null)
    const partAlone = { cartItems: [], reference: '' }
    // The later spread wins. Without a sale, the empty lines and reference replace those handed
    // over, so a part of 50 from a sale of 100 does not list the goods as if they were paid for.
    const receipt = { ...handedOver, ...(sale ?? partAlone), business, serverName, now: new Date() }
    // A browser's own dialog tells what became of the page.
    if (await sharePdf(buildSuccessReceiptHtml(receipt, formatMoney))) showToast('PDF receipt generated')
  }

  async function handlePrintPDF() {
    setPrinting(true)
    try {
      await print()
    } catch (error) {
      console.error('[PaymentSuccess] Error printing PDF:', error)
      showToast('Failed to generate PDF receipt', true, Colors.light.error)
    } finally {
      // Runs after a failure too, so the button does not stay busy.
      setPrinting(false)
    }
  }
  return { isPrinting, handlePrintPDF }
}
