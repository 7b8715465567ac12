import { useEffect } from 'react'

import { AutoReconnectService } from '@/services/domain/printing/auto-reconnect'
import { onAppStateChange } from '@/services/platform/device/app-state'

/** Keeps the printers connected, online or not, and looks at once when the app returns to the foreground. */
export function usePrinterAutoReconnect(isActive: boolean): void {
  useEffect(() => {
    if (!isActive) return
    void AutoReconnectService.start()
    const stopListening = onAppStateChange((isInForeground) => {
      if (isInForeground) void AutoReconnectService.forceCheck()
    })
    return () => {
      stopListening()
      AutoReconnectService.stop()
    }
  }, [isActive])
}
