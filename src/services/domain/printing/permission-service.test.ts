import { alertQueue } from '@/services/platform/device/alert-queue'
import { permissionState } from '@/services/platform/device/permissions.node'

import { PermissionService } from './permission-service'

const [FINE, COARSE, SCAN] = ['ACCESS_FINE_LOCATION', 'ACCESS_COARSE_LOCATION', 'BLUETOOTH_SCAN'].map(
  (name) => `android.permission.${name}`,
)
const LOCATION_ALERT = 'Location Permission Required'
const alerts = () => alertQueue.getState().alerts

beforeEach(() => alertQueue.setState({ alerts: [] }))

test.each([
  { why: 'Android 11 has no Bluetooth permissions', apiLevel: 30, refused: [SCAN], denied: [], titles: [] },
  { why: 'the approximate location is enough', apiLevel: 30, refused: [FINE], denied: [], titles: [] },
  { why: 'Android 12 needs no location', apiLevel: 31, refused: [FINE, COARSE], denied: [], titles: [] },
  {
    why: 'location refused',
    apiLevel: 30,
    refused: [FINE, COARSE],
    denied: ['Location'],
    titles: [LOCATION_ALERT],
  },
  {
    why: 'all refused',
    apiLevel: 33,
    refused: [FINE, COARSE, SCAN],
    denied: ['Bluetooth'],
    titles: ['Bluetooth Permissions Required'],
  },
])('$why', async ({ apiLevel, refused, denied, titles }) => {
  Object.assign(permissionState, { apiLevel, refused, asked: [] })
  const result = { allGranted: denied.length === 0, deniedPermissions: denied }

  expect(await PermissionService.checkPermissionStatus()).toMatchObject(result)
  expect([...alerts(), ...permissionState.asked]).toEqual([])
  expect(await PermissionService.requestThermalPrinterPermissions()).toMatchObject(result)
  expect(alerts().map(({ title }) => title)).toEqual(titles)
})

test('a refusal is named, and leads to the settings', async () => {
  Object.assign(permissionState, { apiLevel: 31, refused: [SCAN] })
  await PermissionService.requestBluetoothPermissions()
  expect(alerts()[0]?.message).toContain(`\n\nDenied permissions:\n${SCAN}\n\nPlease enable`)
  alerts()[0]?.buttons[0]?.onPress?.()
  expect(permissionState.settingsOpened).toBe(1)
})
