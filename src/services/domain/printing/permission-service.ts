import { showAlert, type AlertButton } from '@/services/platform/device/alert'
import {
  askForPermissions,
  getApiLevel,
  hasPermission,
  openAppSettings,
  type Permission,
} from '@/services/platform/device/permissions'
import { messageOf } from '@/utils/errors'

export interface ThermalPrinterPermissionResult {
  bluetooth: boolean
  location: boolean
  allGranted: boolean
  deniedPermissions: string[]
}

/** Android 12 ignores a request for the precise location alone. Either one counts as granted. */
const LOCATION: Permission[] = [
  'android.permission.ACCESS_FINE_LOCATION',
  'android.permission.ACCESS_COARSE_LOCATION',
]

const getRuntimeBluetoothPermissions = (apiLevel: number): Permission[] =>
  apiLevel < 31 ? [] : ['android.permission.BLUETOOTH_SCAN', 'android.permission.BLUETOOTH_CONNECT']

const SETTINGS_PATH = 'Settings → Apps → This App → Permissions'
const CANCEL: AlertButton = { text: 'Cancel', style: 'cancel' }

function offerSettings(title: string, lines: string[], other: AlertButton): void {
  const onPress = () =>
    void openAppSettings().catch((error) =>
      console.error('[PermissionService] Failed to open settings:', error),
    )
  showAlert(title, lines.join('\n'), [{ text: 'Open Settings', onPress }, other])
}

const showLocationPermissionDeniedAlert = () =>
  offerSettings(
    'Location Permission Required',
    [
      'Location access is required to discover nearby Bluetooth thermal printers.\n',
      'Please enable location permission in your device settings:',
      `${SETTINGS_PATH} → Location`,
    ],
    CANCEL,
  )

const showBluetoothPermissionDeniedAlert = (refused: Permission[]) =>
  offerSettings(
    'Bluetooth Permissions Required',
    [
      'Bluetooth permissions are required to connect to thermal printers.\n',
      'Denied permissions:',
      ...refused,
      '\nPlease enable these permissions manually:\n',
      `1. Go to ${SETTINGS_PATH}`,
      '2. Enable "Nearby devices" or "Device connection"\n',
      'Your device: Android 12+',
    ],
    CANCEL,
  )

const showBluetoothPermissionErrorAlert = (error: unknown) =>
  offerSettings(
    'Permission Error',
    [
      `Failed to request Bluetooth permissions: ${messageOf(error, 'Unknown error occurred')}\n`,
      'Please manually enable permissions in Android Settings:',
      SETTINGS_PATH,
    ],
    { text: 'OK', style: 'default' },
  )

const showPermissionHelpDialog = () =>
  offerSettings(
    'Thermal Printer Permissions Help',
    [
      'To use thermal printers, this app needs:\n',
      '📍 LOCATION:',
      '• Required to discover nearby Bluetooth devices',
      '• Used only for printer discovery, not tracking\n',
      '🔷 BLUETOOTH:',
      '• Connect to thermal printers wirelessly',
      '• Send print commands and data\n',
      'PERMISSION LOCATIONS:',
      `Android 12+: ${SETTINGS_PATH} → 'Nearby devices'`,
      `Android 11-: ${SETTINGS_PATH} → 'Location' + 'Storage'`,
    ],
    { text: 'Got it', style: 'default' },
  )

const lookUp = (names: Permission[]) =>
  Promise.all(names.map((name) => hasPermission(name).catch(() => false)))

/** From Android 12 on, printers are found without it. */
const needsLocation = () => getApiLevel() < 31

const hasLocation = async () => !needsLocation() || (await lookUp(LOCATION)).includes(true)

async function requestLocationPermission(): Promise<boolean> {
  try {
    if ((await hasLocation()) || (await askForPermissions(LOCATION)).length < LOCATION.length) return true
    showLocationPermissionDeniedAlert()
  } catch (error) {
    console.error('[PermissionService] Failed to request the location permission:', error)
  }
  return false
}

async function requestBluetoothPermissions(): Promise<boolean> {
  try {
    const needed = getRuntimeBluetoothPermissions(getApiLevel())
    const refused = needed.length > 0 ? await askForPermissions(needed) : []
    if (refused.length === 0) return true
    showBluetoothPermissionDeniedAlert(refused)
  } catch (error) {
    showBluetoothPermissionErrorAlert(error)
  }
  return false
}

const toResult = (location: boolean, bluetooth: boolean): ThermalPrinterPermissionResult => ({
  bluetooth,
  location,
  allGranted: bluetooth && location,
  deniedPermissions: [...(bluetooth ? [] : ['Bluetooth']), ...(location ? [] : ['Location'])],
})

/** What Android wants granted before Bluetooth printers can be found and used. Nothing here throws. */
export const PermissionService = {
  requestLocationPermission,
  requestBluetoothPermissions,
  showPermissionHelpDialog,

  /** Explains each refusal in an alert. */
  requestThermalPrinterPermissions: async () =>
    toResult(await requestLocationPermission(), await requestBluetoothPermissions()),

  /** Asks for nothing. */
  async checkPermissionStatus() {
    const bluetooth = await lookUp(getRuntimeBluetoothPermissions(getApiLevel()))
    return toResult(await hasLocation(), bluetooth.every(Boolean))
  },
}
