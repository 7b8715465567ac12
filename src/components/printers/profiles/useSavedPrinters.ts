import { useEffect, useState } from 'react'

import { type SavedPrinter, ThermalPrinterService } from '@/services/domain/printing'

/** Null until they are read. They are read again when `version` becomes another. */
export function useSavedPrinters(version?: unknown): SavedPrinter[] | null {
  const [printers, setPrinters] = useState<SavedPrinter[] | null>(null)
  useEffect(() => void ThermalPrinterService.getSavedPrinters().then(setPrinters), [version])
  return printers
}
