import { useState } from 'react'

import { useTimeout } from '@/hooks/useTimeout'
import { lookupBarcodeInfo } from '@/services/domain/barcode-service'
import { validateBarcode } from '@/services/domain/pos-service/barcodes'

import type { ItemEditor } from '../useItemEditor'
import { fillFromProduct } from './product-fill'

/** Only these are looked up when they are typed. */
const DEMONSTRATION_CODES = ['1234567890123', '123456789012', '987654321098', '111222333444']
const TYPING_PAUSE_MS = 1000

/** Fills the empty fields of a new item with the product data found for its barcode. */
export function useProductLookup({ form, change, categories }: ItemEditor) {
  const [running, setRunning] = useState(0)
  const [typedCode, setTypedCode] = useState<string | null>(null)

  async function lookUp(code: string, isTyped: boolean) {
    setRunning((count) => count + 1)
    const leftOut = isTyped && { category: undefined, imageUrl: undefined }
    try {
      const { productInfo } = await lookupBarcodeInfo(code)
      const product = { ...productInfo, ...leftOut }
      const values = form.getValues()
      // Another product may have been scanned meanwhile.
      if (values.barcode === code) change(fillFromProduct(values, product, categories.options))
    } catch (error) {
      console.error('[CreateItemModal] Barcode lookup failed:', error)
    }
    setRunning((count) => count - 1)
  }

  useTimeout(
    () => {
      setTypedCode(null)
      if (typedCode) void lookUp(typedCode, true)
    },
    typedCode ? TYPING_PAUSE_MS : null,
  )

  return {
    isLookingUp: running > 0,
    onTyped: (text: string) => setTypedCode(DEMONSTRATION_CODES.includes(text) ? text : null),
    onScanned: (code: string) => void (validateBarcode(code) && lookUp(code, false)),
  }
}
