import { useState } from 'react'

import { ImportSheet } from './import/ImportSheet'

interface BulkImportModalProps {
  isVisible: boolean
  onClose: () => void
  /** When the user leaves the summary; `onClose` follows. */
  onImportComplete?: () => void
}

/** Each opening starts afresh, except for the switch to overwrite. */
export function BulkImportModal({ isVisible, ...sheet }: BulkImportModalProps) {
  const [overwrite, setOverwrite] = useState(false)
  return isVisible ? <ImportSheet {...sheet} overwrite={overwrite} onOverwriteChange={setOverwrite} /> : null
}
