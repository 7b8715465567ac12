/*
 * Runs the saved printers through the public service: how they reach the profiles, how the three
 * storage keys are read and written, and how checks behave while the list changes. The keys are
 * emptied before each test, but nothing here resets the profiles or the module's note that it has
 * assigned a printer. The first tests therefore depend on their order, and later ones set the
 * profiles they need. A fake radio stands in for Bluetooth in the connection checks.
 */
import { asyncStore } from '@/services/platform/device/async-store'
import { usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'

import { attachRadio } from '@test/bluetooth'
import { until } from '@test/until'
import { ThermalPrinterService as service } from '..'
import type { PrinterInput } from '../types'

const KEYS = ['saved_printers', 'saved_network_printer', 'thermal_printers']
const ADDRESS = 'AA:BB:CC:DD:EE:01'
const belt: PrinterInput = {
  connectionType: 'Bluetooth',
  bluetoothAddress: ADDRESS,
  name: 'Belt',
  isConnected: true,
}
/**
 * A key that is not there reads as null, the same as a removed one.
 */
const stored = () =>
  Promise.all(KEYS.map(async (key) => JSON.parse((await asyncStore.getItem(key)) ?? 'null')))
const names = async () => (await service.getSavedPrinters()).map((printer) => printer.name)

beforeEach(() => Promise.all(KEYS.map(asyncStore.removeItem)))

// Comes first: the assignment happens once per run.
test('the first printer goes to the profiles without one, once', async () => {
  const { profiles, assignPrinter } = usePrinterProfilesStore.getState()
  const assigned = () =>
    usePrinterProfilesStore.getState().profiles.map((profile) => profile.assignedPrinterId)
  // The second profile has a printer beforehand, to show that the assignment fills only empty
  // ones.
  assignPrinter(profiles[1]!.id, 'net:other:9100')
  await service.savePrinterConnection(belt)
  // Saving assigns nothing by itself: it is the reading of the list that does.
  await service.getSavedPrinters()
  expect(assigned().slice(0, 2)).toEqual([`bt:${ADDRESS}`, 'net:other:9100'])

  // Cleared on purpose: the next read must not fill it again, although the printer is still saved.
  assignPrinter(profiles[0]!.id, null)
  await service.getSavedPrinters()
  expect(assigned()[0]).toBeNull()
})

test('the printer that takes the place of the only one gets its profiles', async () => {
  await service.savePrinterConnection(belt)
  await service.getSavedPrinters()
  // The list is empty after this, which allows one more assignment. Without the removal, the
  // profiles would stay empty below.
  await service.removePrinter(`bt:${ADDRESS}`)
  const { profiles, assignPrinter } = usePrinterProfilesStore.getState()
  // Removing clears only the profiles that had this printer, and one may still hold a printer from
  // the test before.
  for (const { id } of profiles) assignPrinter(id, null)

  await service.savePrinterConnection({ name: 'Bar', ipAddress: '10.0.0.5' })
  await service.getSavedPrinters()
  const assigned = usePrinterProfilesStore.getState().profiles.map((profile) => profile.assignedPrinterId)
  // As a set, the expectation holds for any number of profiles: each must have the new printer,
  // with the default port in its id.
  expect(new Set(assigned)).toEqual(new Set(['net:10.0.0.5:9100']))
})

test('the profiles of a deleted printer are left without one, and the other printer keeps its own', async () => {
  await service.savePrinterConnection(belt)
  await service.savePrinterConnection({ name: 'Bar', ipAddress: '10.0.0.5' })
  await service.getSavedPrinters()
  const { profiles, assignPrinter } = usePrinterProfilesStore.getState()
  // By position of the profile. Those after the third get none.
  const printers = [`bt:${ADDRESS}`, null, 'net:10.0.0.5:9100']
  for (const [index, { id }] of profiles.entries()) assignPrinter(id, printers[index] ?? null)
  await service.removePrinter(`bt:${ADDRESS}`)
  // One printer is left, so no new assignment is due: this read must not hand it to the profiles
  // just emptied.
  await service.getSavedPrinters()
  const assigned = usePrinterProfilesStore.getState().profiles.map((profile) => profile.assignedPrinterId)
  expect(assigned.slice(0, 3)).toEqual([null, null, 'net:10.0.0.5:9100'])
})

test('records of every age load as one list, which is written back to all keys', async () => {
  const old = [
    { ipAddress: ' 10.0.0.5 ', name: 'Outdated' },
    { name: 'No address' },
    null,
    {
      connectionType: 'Bluetooth',
      id: `bt:${ADDRESS.toLowerCase()}`,
      rssi: 'weak',
      extra: 1,
      isConnected: 1,
    },
  ]
  await asyncStore.setItem('saved_printers', JSON.stringify(old))
  await asyncStore.setItem('saved_network_printer', '{broken')
  await asyncStore.setItem(
    'thermal_printers',
    JSON.stringify([{ ipAddress: '10.0.0.5', port: 9100, name: 'Bar' }]),
  )

  // The dates come out as undefined, which toEqual treats like missing fields.
  const bluetooth = { ...belt, id: `bt:${ADDRESS}`, name: 'Bluetooth Printer' }
  const network = {
    id: 'net:10.0.0.5:9100',
    name: 'Bar',
    connectionType: 'Network',
    ipAddress: '10.0.0.5',
    port: '9100',
    isConnected: false,
  }
  expect(await service.getSavedPrinters()).toEqual([bluetooth, network])
  // The read alone has rewritten the keys. The middle one holds just the first network printer,
  // not a list.
  expect(await stored()).toEqual([[bluetooth, network], network, [bluetooth, network]])

  await service.removePrinter(network.id)
  expect(await stored()).toEqual([[bluetooth], null, [bluetooth]])
  await service.removePrinter(bluetooth.id)
  // An empty list removes the keys instead of storing "[]".
  expect(await stored()).toEqual([null, null, null])
})

test('saving again keeps the first dates, and a printer that connects comes first', async () => {
  const dates = { savedAt: new Date('2026-01-01'), lastConnected: new Date('2026-01-02') }
  await service.savePrinterConnection({ ...belt, ...dates })
  // This save brings no dates, so both must come from the stored record and not from the clock.
  await service.savePrinterConnection(belt)
  await service.savePrinterConnection({ name: 'Bar', ipAddress: '10.0.0.5' })
  expect((await service.getSavedPrinters())[0]).toMatchObject(dates)

  // Both are connected now, so lastConnected decides: Bar has the time of this call, Belt still
  // 2026-01-02.
  await service.updatePrinterStatus('net:10.0.0.5:9100', true)
  expect(await names()).toEqual(['Bar', 'Belt'])
})

// The changes are wrapped in functions, so that each starts inside its own test. Blank text counts
// as missing, and a record without a type is taken for a network printer.
test.each([
  ['Printer name cannot be empty.', () => service.renamePrinter(`bt:${ADDRESS}`, '  ')],
  ['Network printer IP address is required.', () => service.savePrinterConnection({ ipAddress: ' ' })],
  [
    'Bluetooth printer address is required.',
    () => service.savePrinterConnection({ connectionType: 'Bluetooth' }),
  ],
])('refuses: %s', (message, change) => expect(change()).rejects.toThrow(message))

test('changes made at the same time are all saved', async () => {
  await service.savePrinterConnection(belt)
  // None waits for another, so only the lock around read, change and write keeps one from
  // overwriting the rest. The new name loses its spaces when the changed list is normalised.
  await Promise.all([
    service.renamePrinter(`bt:${ADDRESS}`, ' Terrace '),
    service.savePrinterConnection({ name: 'Bar', ipAddress: '10.0.0.5', isConnected: true }),
    service.updatePrinterStatus(`bt:${ADDRESS}`, false),
  ])
  expect(await names()).toEqual(['Bar', 'Terrace'])
})

test.each([
  {
    why: 'undoes no rename',
    change: () => service.renamePrinter(`bt:${ADDRESS}`, 'New'),
    left: [{ name: 'New', isConnected: false }],
  },
  { why: 'brings no deleted printer back', change: () => service.removePrinter(`bt:${ADDRESS}`), left: [] },
])('a slow check $why', async ({ change, left }) => {
  const radio = attachRadio()
  await service.savePrinterConnection(belt)
  const refreshed = service.refreshPrinterConnectionStatus()
  // Once the radio is asked to connect, the check has already read the printer. The change below
  // thus falls between that read and the storing of the failure.
  await until(async () => radio.connect.mock.calls.length)
  await change()
  // An expected empty list is strict too: toMatchObject compares the length of arrays.
  expect(await refreshed).toMatchObject(left)
  expect(await service.getSavedPrinters()).toMatchObject(left)
})

test('checks that overlap share one attempt to connect', async () => {
  const radio = attachRadio()
  await service.savePrinterConnection(belt)
  // Without an id, each checks the first saved printer, here the same address, which is the key
  // under which attempts are shared.
  const checks = await Promise.all([1, 2, 3].map(() => service.validateSavedPrinterConnection()))
  expect(checks.map((check) => check.error)).toEqual(Array(3).fill('Bluetooth printer is disconnected.'))
  expect(radio.connect).toHaveBeenCalledTimes(2) // with and without encryption
})

test.each([
  { why: 'none is saved', printer: null, error: 'No saved printer found.' },
  { why: 'a network printer is not contacted', printer: { ipAddress: '10.0.0.5' } },
  {
    why: 'its port is no number',
    printer: { ipAddress: '10.0.0.5', port: 'x' },
    error: 'Saved network printer configuration is invalid.',
  },
  { why: 'a Bluetooth printer in range is connected', printer: belt },
])('the check: $why', async ({ printer, error }) => {
  // Only the address of "Belt" is in range. The network cases never ask the radio.
  attachRadio([{ address: ADDRESS }])
  if (printer) await service.savePrinterConnection(printer)
  expect((await service.validateSavedPrinterConnection()).error).toBe(error)
  // A network printer with a usable port counts as connected here, although nothing was sent to
  // it.
  expect(await service.hasConnectedPrinter()).toBe(!error)
})
