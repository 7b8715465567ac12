import { useEffect, useState } from 'react'

import { type SavedPrinter, ThermalPrinterService } from '@/services/domain/printing'

/** Null until they are read, and read again when `version` changes. */
export function useSavedPrinters(version?: unknown): SavedPrinter[] | null {
  const [printers, setPrinters] = useState<SavedPrinter[] | null>(null)
  useEffect(() => void ThermalPrinterService.getSavedPrinters().then(setPrinters), [version])
  return printers
}
