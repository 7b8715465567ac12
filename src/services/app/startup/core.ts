import {
  clearDebugLogs,
  getDatabaseError,
  getDebugLogs,
  initDatabase,
} from '@/services/platform/database/engine'
import { initNetworkMonitoring } from '@/services/platform/network-handler'
import { isForcedOfflineModeEnabled } from '@/services/platform/network-mock'

import './replaced-database'

interface CoreOptions {
  setForceOffline: (value: boolean) => void
  /** Told after each step. */
  mark: (step: string) => void
}

let stopNetworkMonitoring: (() => void) | undefined

/** Opens the database and starts watching the network. Can be repeated. */
export async function initializeCoreServices({ setForceOffline, mark }: CoreOptions): Promise<void> {
  try {
    if (!(await initDatabase())) {
      throw new Error(['Failed to initialize database', getDatabaseError()].filter(Boolean).join(': '))
    }
    mark('dbInitComplete')
    installDiagnosticHooks(setForceOffline)
    stopNetworkMonitoring?.()
    stopNetworkMonitoring = initNetworkMonitoring()
    mark('networkMonitoringReady')
  } catch (error) {
    console.error('Failed to initialize core services:', error)
    throw error
  }
}

/** For support, in the console of a browser or debugger. */
function installDiagnosticHooks(setForceOffline: (value: boolean) => void) {
  Object.assign(globalThis, {
    async DumpOfflineDebugLogs(limit = 200) {
      const rows = await getDebugLogs(limit)
      console.log('[DEBUG_LOGS]', rows)
      return rows
    },
    async ClearOfflineDebugLogs() {
      const cleared = await clearDebugLogs()
      console.log('[DEBUG_LOGS] cleared:', cleared)
      return cleared
    },
    ToggleForceOffline: () => setForceOffline(!isForcedOfflineModeEnabled()),
  })
}
