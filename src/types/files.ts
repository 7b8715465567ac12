/** A file on this device that the user has chosen. */
export interface PickedFile {
  uri: string
  name: string
  mimeType?: string
  /** Bytes. */
  size?: number
}

export interface PictureRequest {
  source?: 'library' | 'camera'
  /** From 0 to 1. */
  quality?: number
}

export interface OutgoingFile {
  name: string
  mimeType: string
  content: string | Uint8Array
  /** The title of the share sheet. */
  title?: string
}
