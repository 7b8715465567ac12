import { useEffect, useState } from 'react'

import { ThermalPrinterService, type SavedPrinter } from '@/services/domain/printing'

const POLL_MS = 15_000

/** The printers that the last poll found connected, the most recently connected first. */
export function useConnectedPrinters(): SavedPrinter[] {
  const [printers, setPrinters] = useState<SavedPrinter[]>([])

  useEffect(() => {
    async function poll() {
      let saved: SavedPrinter[] = []
      try {
        saved = await ThermalPrinterService.refreshPrinterConnectionStatus({ inBackground: true })
      } catch (error) {
        console.error('[ConnectedDevicesStrip] Error checking printer status:', error)
      }
      const connected = saved.filter((printer) => printer.isConnected)
      // A register without printers is never redrawn for them.
      setPrinters((before) => (before.length === 0 && connected.length === 0 ? before : connected))
    }
    void poll()
    const timer = setInterval(poll, POLL_MS)
    return () => clearInterval(timer)
  }, [])

  return printers
}
