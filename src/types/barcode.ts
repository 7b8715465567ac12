/** What the camera has read. */
export interface BarcodeRead {
  /** The decoded text, unchanged. */
  barcode: string
  /** The symbology: "ean13", "qr" and the like. */
  type: string
}

export interface BarcodeScan extends BarcodeRead {
  /** The name under which the scanner's opener listens. */
  target?: string
}

export interface BarcodeCameraProps {
  /** Called again and again while a code is in sight. A browser keeps the first function that it is given. */
  onRead: (read: BarcodeRead) => void
  onFailed: (error: unknown) => void
}

export interface ProductInfo {
  name?: string
  brand?: string
  description?: string
  category?: string
  imageUrl?: string
  /** The size of the pack, as its source writes it. */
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
