import { signInNewOwner } from '@test/owner-session'

import { reportDeviceFacts } from '@/services/platform/device/device-facts.node'
import { randomUUID } from '@/services/platform/device/random'
import { supabase } from '@/services/platform/supabase'
import { answerInstead } from '@test/answer-instead'

import { DeviceRegistryService } from '.'
import { formatError } from './errors'

let registry: DeviceRegistryService
let userId: string
let warn: jest.SpyInstance

const rows = async () => (await supabase.from('pos_devices').select()).data
const refuseWith = (error: object) =>
  answerInstead({ 'POST /rest/v1/pos_devices': Response.json({ code: '', ...error }, { status: 400 }) })

beforeEach(async () => {
  userId = await signInNewOwner()
  registry = new DeviceRegistryService()
  reportDeviceFacts({ uniqueId: 'uid', deviceName: ' Till 1 ', appVersion: '2.0.0' })
  warn = jest.spyOn(console, 'warn').mockImplementation()
})
afterEach(() => jest.restoreAllMocks())

test('one row follows the device, at most every 20 s unless forced', async () => {
  const start = Date.now()
  const now = jest.spyOn(Date, 'now').mockReturnValue(start)
  const location = randomUUID()
  await registry.syncDeviceRecord(userId, null)
  now.mockReturnValue(start + 19_999)
  await registry.syncDeviceRecord(userId, location)
  expect(await rows()).toMatchObject([
    { device_uid: 'uid', device_name: 'Till 1', app_version: '2.0.0', location_id: null, is_online: true },
  ])

  now.mockReturnValue(start + 20_000)
  await registry.syncDeviceRecord(userId, location)
  expect(await rows()).toMatchObject([{ location_id: location }])
  await registry.syncDeviceRecord(userId, null, true)
  expect(await rows()).toMatchObject([{ location_id: null }])
})

test("nothing is sent in another user's name, or without a session", async () => {
  const asked = refuseWith({})
  await registry.syncDeviceRecord(randomUUID(), null)
  await supabase.auth.signOut()
  await registry.syncDeviceRecord(userId, null)
  expect(asked).toEqual([])
  expect(warn.mock.calls).toEqual([[expect.stringContaining('auth mismatch')]])
})

test.each([
  { error: { code: 'PGRST205' }, times: 1, warning: 'Device sync disabled' },
  { error: { message: 'relation "pos_devices" does not exist' }, times: 1, warning: 'Device sync disabled' },
  { error: { code: '42501' }, times: 3, warning: 'RLS blocked device sync: code=42501' },
  { error: { message: 'violates Row-Level Security' }, times: 3, warning: 'RLS blocked' },
])('after $error three syncs ask and warn $times times', async ({ error, times, warning }) => {
  const asked = refuseWith(error)
  for (const force of [false, false, true]) await registry.syncDeviceRecord(userId, null, force)
  expect(asked).toHaveLength(times)
  expect(warn.mock.calls).toEqual(Array(times).fill([expect.stringContaining(warning)]))
})

test('any other refusal is a failure', async () => {
  refuseWith({ message: 'Disk full', hint: 'Free some', code: '53100' })
  await expect(registry.syncDeviceRecord(userId, null)).rejects.toThrow(
    '[DeviceRegistry] Failed syncing pos_devices: Disk full | Free some | code=53100',
  )
})

test.each([
  [
    {},
    {
      deviceUid: 'unknown-device',
      deviceName: 'Unknown Device',
      model: 'Unknown',
      appBuild: '0',
      ipAddress: null,
    },
  ],
  [
    { imei: ' 35 ', serialNumber: 'S1', uniqueId: 'uid' },
    { imei: '35', serialNumber: 'S1' },
  ],
  [{ imei: 'Unknown', androidId: 'a1', uniqueId: 'uid' }, { imei: 'a1' }],
  [
    { serialNumber: 'UNKNOWN SERIAL', uniqueId: 'uid' },
    { imei: 'uid', serialNumber: 'uid' },
  ],
  [{ ipAddress: '0.0.0.0' }, { ipAddress: null }],
])('%j is collected as %j', async (facts, collected) => {
  reportDeviceFacts(facts)
  expect(await registry.collectDeviceInfo()).toMatchObject(collected)
})

test.each([
  [new Error(''), 'Error'],
  [
    new TypeError('No', { cause: { status: 503, statusText: 'Busy' } }),
    'TypeError: No | cause=status=503 | Busy',
  ],
  [null, 'null'],
  [{ other: 1 }, '{"other":1}'],
  [Object.create(null), 'Unknown object error'],
])('%j is logged as %j', (error, text) => {
  expect(formatError(error)).toBe(text)
})
