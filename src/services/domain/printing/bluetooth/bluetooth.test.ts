import { attachBluetooth } from '@/services/platform/device/bluetooth.node'
import { pause } from '@/utils/time'

import { attachRadio } from '@test/bluetooth'
import { BluetoothDeviceService as bluetooth } from '.'
import { toDevice } from './devices'

const ADDRESS = 'AA:BB:CC:DD:EE:01'
const never = () => new Promise<never>(() => undefined)

async function after<Result>(ms: number, work: Promise<Result>): Promise<Result> {
  await jest.advanceTimersByTimeAsync(ms)
  return work
}

beforeEach(() => jest.useFakeTimers())
afterEach(() => jest.useRealTimers())

test.each([
  { options: undefined, tried: [undefined, { secureSocket: false }] },
  { options: { secureSocket: false }, tried: [{ secureSocket: false }, undefined] },
  { options: { secureSocket: true }, tried: [{ secureSocket: true }, undefined, { secureSocket: false }] },
])(
  'a silent printer is tried with each way to connect, beginning with $options',
  async ({ options, tried }) => {
    const radio = attachRadio()
    radio.connect.mockImplementation(never)
    const { error } = await after(21_000, bluetooth.connectToDevice(` ${ADDRESS.toLowerCase()} `, options))
    expect(radio.connect.mock.calls).toEqual(tried.map((way) => [ADDRESS, way]))
    expect(error).toMatch(/^Bluetooth connection timed out\. Make sure the printer is paired/)
  },
)

test('a write that hangs is repeated once on a new connection, and the next one waits for that', async () => {
  const radio = attachRadio([{ address: ADDRESS }])
  radio.write.mockImplementationOnce(never)
  await after(
    8100,
    Promise.all([bluetooth.writeToDevice(ADDRESS, 'A'), bluetooth.writeToDevice(ADDRESS, 'ě')]),
  )
  expect(radio.printed).toEqual(['A', '?'])
  expect(radio.connect).toHaveBeenCalledTimes(2)
})

test('a wrong PIN leaves the device unpaired, and may be tried again at once', async () => {
  const address = '00:11:22:33:44:F1'
  const radio = attachRadio([{ address }])
  radio.pair.mockResolvedValueOnce({ address, bonded: false as never })
  expect(await bluetooth.pairDevice(address)).toEqual({
    success: false,
    error: 'Failed to pair bluetooth device.',
  })
  expect((await bluetooth.pairDevice(address)).success).toBe(true)
  expect(radio.pair).toHaveBeenCalledTimes(2)
})

test('pairing asks once at a time, rests a minute after a failure, and never asks a paired device', async () => {
  const radio = attachRadio([{ address: ADDRESS }])
  radio.pair.mockImplementationOnce(never)
  const both = await after(
    20_000,
    Promise.all([bluetooth.pairDevice(ADDRESS), bluetooth.pairDevice(ADDRESS)]),
  )
  expect(both.map(({ error }) => error)).toEqual(Array(2).fill('Bluetooth pairing request timed out.'))
  expect((await bluetooth.pairDevice(ADDRESS)).error).toMatch(/^A pairing request was already sent/)

  jest.advanceTimersByTime(60_000)
  expect((await bluetooth.pairDevice(ADDRESS)).device).toMatchObject({ address: ADDRESS, bonded: true })
  expect((await bluetooth.pairDevice(ADDRESS)).success).toBe(true)
  expect(radio.pair).toHaveBeenCalledTimes(2)
})

test('a scan lists each device once, is not started twice, and ends when it says so', async () => {
  const radio = attachRadio([
    { address: 'aa ', name: 'Old' },
    { id: 'BB' },
    { address: 'AA', name: 'New' },
    {},
  ])
  const scanning = bluetooth.startScan(8)
  expect(await bluetooth.startScan(8)).toEqual({ success: true, devices: [] })
  expect(radio.discover).toHaveBeenCalledTimes(1)
  expect((await after(8000, scanning)).devices).toMatchObject([
    { id: 'AA', name: 'New' },
    { id: 'BB', name: 'Unknown device' },
  ])
  expect(bluetooth.isCurrentlyScanning()).toBe(false)
})

test('a printer is let go for other registers, but not between two prints', async () => {
  const radio = attachRadio([{ address: ADDRESS }])
  await bluetooth.writeToDevice(ADDRESS, 'A')
  await jest.advanceTimersByTimeAsync(9000)
  await bluetooth.writeToDevice(ADDRESS, 'B')
  await jest.advanceTimersByTimeAsync(9000)
  expect(radio.connect).toHaveBeenCalledTimes(1)
  expect(await bluetooth.isAddressConnected(ADDRESS)).toBe(true)
  await jest.advanceTimersByTimeAsync(1000)
  expect(await bluetooth.isAddressConnected(ADDRESS)).toBe(false)
})

test.each([
  { why: 'and serves the next print', printsAgain: true },
  { why: 'also when nobody prints any more', printsAgain: false },
])('a connection that comes after its time limit is let go, $why', async ({ printsAgain }) => {
  const radio = attachRadio([{ address: ADDRESS }])
  const connect = radio.connect.getMockImplementation()!
  radio.connect
    .mockImplementationOnce((address) => pause(8000).then(() => connect(address)))
    .mockRejectedValueOnce(new Error('Already attempting connection'))
  expect((await after(7000, bluetooth.connectToDevice(ADDRESS))).success).toBe(false)
  await jest.advanceTimersByTimeAsync(2000)
  expect(await bluetooth.isAddressConnected(ADDRESS)).toBe(true)
  if (printsAgain) await bluetooth.writeToDevice(ADDRESS, 'A')
  expect(radio.connect).toHaveBeenCalledTimes(2)
  await jest.advanceTimersByTimeAsync(10_000)
  expect(await bluetooth.isAddressConnected(ADDRESS)).toBe(false)
})

test('a printer that is off keeps no other waiting', async () => {
  const radio = attachRadio([{ address: ADDRESS }])
  const connect = radio.connect.getMockImplementation()!
  radio.connect.mockImplementation((address) => (address === ADDRESS ? connect(address) : never()))
  const lost = bluetooth.writeToDevice('00:11:22:33:44:F2', 'A').catch((error) => error)
  await bluetooth.writeToDevice(ADDRESS, 'B')
  expect(radio.printed).toEqual(['B'])
  await after(60_000, lost)
})

test('Bluetooth is not ready while the user declines to switch it on', async () => {
  const radio = attachRadio()
  radio.isEnabled.mockResolvedValue(false)
  radio.requestEnabled.mockRejectedValueOnce(new Error('Declined'))
  expect([await bluetooth.initialize(), await bluetooth.initialize()]).toEqual([false, true])
})

test('a build without Bluetooth says so', async () => {
  attachBluetooth(null)
  expect(await bluetooth.initialize()).toBe(false)
  expect((await bluetooth.startScan()).error).toBe('Bluetooth discovery not available in this build.')
  await expect(bluetooth.writeToDevice(ADDRESS, 'A')).rejects.toThrow('write is not available in this build.')
})

test.each([
  { name: 'G58', address: ADDRESS, score: 2 },
  { name: 'XP-58', address: ADDRESS, score: 2.5 },
  { name: 'Headset', address: 'DC:1D:30:00:00:01', score: 2.5 },
  { name: 'POS-80', address: 'DC:1D:30:00:00:01', score: 4.5 },
  { name: 'Galaxy', address: ADDRESS, score: 0 },
])('$name scores $score as a printer', ({ score, ...entry }) => {
  expect(bluetooth.annotateDevicesWithDetection([toDevice(entry)])).toMatchObject([
    { detectionScore: score, isLikelyThermalPrinter: score > 0 },
  ])
})
