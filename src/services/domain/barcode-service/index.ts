/*
 * Puts together what can be found out about a code: a built-in sample or else, online, a database
 * entry, with the expiry date that the code itself may hold.
 */
import { isDeviceOnline } from '@/services/platform/online'
import type { BarcodeLookupResult } from '@/types/barcode'

import { parseExpiryFromBarcode } from './expiry'
import { findInProductDatabases } from './product-databases'
import { SAMPLE_PRODUCTS } from './sample-products'

/** Looks up the product behind a code, to prefill a new item. Never throws. */
export async function lookupBarcodeInfo(code: string): Promise<BarcodeLookupResult> {
  const isOnline = await isDeviceOnline()
  const product = SAMPLE_PRODUCTS.get(code) ?? (isOnline ? await findInProductDatabases(code) : null)
  const expiryDate = parseExpiryFromBarcode(code, new Date())
  // The product is spread last, so a sample's own expiry date replaces the one read from the
  // digits.
  if (product || expiryDate) return { success: true, productInfo: { expiryDate, ...product } }
  return {
    success: false,
    error: isOnline
      ? 'Product not found in database'
      : 'No internet connection and product not found locally',
  }
}
