import type { GlyphName } from '@/components/ui/glyph'
import type { TransactionRecord } from '@/types/transaction'

/** The first rule that fits counts. */
const glyphBy =
  (rules: [RegExp, GlyphName][], otherwise: GlyphName) =>
  (text: string): GlyphName =>
    rules.find(([fits]) => fits.test(text))?.[1] ?? otherwise

const getIconForSale = glyphBy(
  [
    [/mobile|mpesa|airtel|tigo/i, 'phone-portrait-outline'],
    [/card|visa/i, 'card-outline'],
  ],
  'cash-outline',
)

export const getIconForPayment = ({ payment_method, api_source }: TransactionRecord): GlyphName =>
  getIconForSale(payment_method || api_source)

/** Of a part of a split payment. */
export const getIconForMethod = glyphBy(
  [
    [/^cash$/i, 'cash-outline'],
    [/lipa|mobile|m-?pesa|airtel|tigo|halotel|selcom/i, 'phone-portrait-outline'],
    [/^cheque$/i, 'document-text-outline'],
    [/^(others|gift or certificate)$/i, 'swap-horizontal-outline'],
  ],
  'card-outline',
)

/** Of a payment's `api_source`. */
export const getPaymentIcon = glyphBy(
  [
    [/airtel|tigo|mpesa|voda/i, 'phone-portrait-outline'],
    [/mastercard|visa/i, 'card-outline'],
  ],
  'wallet-outline',
)
