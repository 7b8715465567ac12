/** What the camera has read. */
export interface BarcodeRead {
  /** The decoded text, unchanged. */
  barcode: string
  /** The symbology: "ean13", "qr" and the like. */
  type: string
}

export interface BarcodeScan extends BarcodeRead {
  /** Goes back with the barcode, to tell the screen that opened the scanner. */
  target?: string
}

export interface BarcodeCameraProps {
  /** Called many times while a code is in sight. A browser keeps calling the first function that it got. */
  onRead: (read: BarcodeRead) => void
  onFailed: (error: unknown) => void
}

export interface ProductInfo {
  name?: string
  brand?: string
  description?: string
  category?: string
  imageUrl?: string
  /** The size of the pack, such as "500 g". */
  weight?: string
  ean?: string
  upc?: string
  price?: number
  /** YYYY-MM-DD */
  expiryDate?: string
}

export type BarcodeLookupResult =
  | { success: true; productInfo: ProductInfo; error?: undefined }
  | { success: false; productInfo?: undefined; error: string }
