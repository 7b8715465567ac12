import { useEffect } from 'react'

import { AutoReconnectService } from '@/services/domain/printing/auto-reconnect'
import { printKeptJobs } from '@/services/domain/printing/kept-jobs'
import { onAppStateChange } from '@/services/platform/device/app-state'

/** Keeps the printers connected and their tickets coming, online or not, and looks at once when the app is in front again. */
export function usePrinterAutoReconnect(isActive: boolean): void {
  useEffect(() => {
    if (!isActive) return
    void AutoReconnectService.start()
    void printKeptJobs()
    const stopListening = onAppStateChange((isInForeground) => {
      if (!isInForeground) return
      void AutoReconnectService.forceCheck()
      void printKeptJobs()
    })
    return () => {
      stopListening()
      AutoReconnectService.stop()
    }
  }, [isActive])
}
