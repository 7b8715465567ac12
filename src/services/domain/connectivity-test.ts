import { readDeviceFacts } from '@/services/platform/device/device-facts'
import { getNetworkState } from '@/services/platform/device/network-state'
import { isNetworkAvailable } from '@/services/platform/network-probe'
import { isReachableState } from '@/services/platform/online'
import type { DeviceFacts } from '@/types/device'

export interface ConnectivityResult {
  status: string
  isConnected: boolean
}

export interface ConnectivityReport extends Pick<DeviceFacts, 'connectionType' | 'ipAddress' | 'subnetMask'> {
  internet: ConnectivityResult
  network: ConnectivityResult
  systems: ConnectivityResult
  completedAt: Date
}

const resultOf = (isConnected: boolean, otherwise: string): ConnectivityResult => ({
  status: isConnected ? 'Connected' : otherwise,
  isConnected,
})

/** Asks the device for its network, and the backend whether it answers. Never fails. */
export async function testConnectivity(): Promise<ConnectivityReport> {
  try {
    const [state, doesBackendAnswer, { connectionType, ipAddress, subnetMask }] = await Promise.all([
      getNetworkState(),
      isNetworkAvailable(),
      readDeviceFacts(),
    ])
    return {
      internet: resultOf(isReachableState(state), 'No connection'),
      network: resultOf(state.isConnected === true, 'Critical issues'),
      systems: resultOf(doesBackendAnswer, 'No access'),
      connectionType,
      ipAddress,
      subnetMask,
      completedAt: new Date(),
    }
  } catch (error) {
    console.error('Error testing connectivity:', error)
    const failed = resultOf(false, 'Error')
    return { internet: failed, network: failed, systems: failed, completedAt: new Date() }
  }
}
