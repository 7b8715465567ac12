import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'

import { attachRadio } from '@test/bluetooth'
import { alerts, answerAlert } from '@test/notices'
import { startPrinter, type TestPrinter } from '@test/printer'
import { fill, press, renderScreen, TABLET } from '@test/render-screen'
import { signInToShop } from '@test/shop'

import { ThermalPrinterService } from '@/services/domain/printing'
import { AutoReconnectService } from '@/services/domain/printing/auto-reconnect'
import { asyncStore } from '@/services/platform/device/async-store'
import { attachBluetooth } from '@/services/platform/device/bluetooth.node'
import { defaultProfiles } from '@/store/printer-profiles/defaults'
import { usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'

import { PrinterSettingsModal } from './PrinterSettingsModal'

const profiles = () => usePrinterProfilesStore.getState()
const profileNamed = (name: string) => profiles().profiles.find((profile) => profile.name === name)!
const count = (text: string | RegExp) => screen.queryAllByText(text).length
const open = () => renderScreen(<PrinterSettingsModal isVisible onClose={jest.fn()} />, { size: TABLET })
/** Of the topmost layer. */
const pressLast = (name: string) =>
  act(async () => fireEvent.press(screen.getAllByRole('button', { name }).at(-1)!))

let printer: TestPrinter
let shop: Awaited<ReturnType<typeof signInToShop>>
const here = () => ({ user_id: shop.userId, location_id: shop.locationId })

beforeEach(async () => {
  shop = await signInToShop()
  printer = await startPrinter()
  attachRadio()
  for (const { id } of await ThermalPrinterService.getSavedPrinters())
    await ThermalPrinterService.removePrinter(id)
  usePrinterProfilesStore.setState({ profiles: defaultProfiles(0) })
})

afterEach(async () => {
  jest.restoreAllMocks()
  AutoReconnectService.stop()
  attachBluetooth(null)
  await printer.switchOff()
})

test('a network printer is added, tested, assigned, given a department, and deleted while in use', async () => {
  const drinks = await shop.add('pos_departments', { name: 'Drinks', ...here() })
  await shop.loadCatalog()
  await open()

  await press('Add Your First Printer')
  await press('Network (LAN)', 'tab')
  await fill('Printer name', ' Bar printer ')
  await fill('IP address', ' 127.0.0.1 ')
  await fill('Port', printer.record.port)
  await press('Run test print')
  expect(await answerAlert()).toMatchObject({ title: 'Test Successful' })
  await pressLast('Go back')
  await screen.findByText(`Network • 127.0.0.1:${printer.record.port}`)

  await press('Test')
  expect((await answerAlert()).message).toBe(
    'Successfully connected to Bar printer. A test receipt has been printed.',
  )
  expect(printer.jobs).toEqual([
    expect.stringContaining('Bar printer'),
    expect.stringContaining('TEST RECEIPT'),
  ])

  await press('Profiles (3)', 'tab')
  await press('Create profile')
  await fill('Profile name', ' Bar ')
  await press('Kitchen Tickets', 'switch')
  await press('Departments, No departments assigned')
  await press('Drinks', 'switch')
  await press('Save')
  await press('Create')
  await press('Assign printer for Bar')
  await press(`Bar printer, NETWORK • 127.0.0.1:${printer.record.port}`)
  expect(profiles().getProfileForDepartment(drinks)).toMatchObject({
    name: 'Bar',
    function: 'kitchen_ticket',
    assignedPrinterId: printer.record.id,
  })

  await press('Printers (1)', 'tab')
  await press('Delete Bar printer')
  expect((await answerAlert('Cancel')).message).toMatch(/until they have another printer: .*Bar\.$/)
  expect(await ThermalPrinterService.getSavedPrinters()).toHaveLength(1)
  await press('Delete Bar printer')
  await answerAlert('Delete')
  await screen.findByText('No thermal printers connected')
  expect(await ThermalPrinterService.getSavedPrinters()).toEqual([])
  expect(profiles().profiles.map((profile) => profile.assignedPrinterId)).toEqual([null, null, null, null])
})

test('a printer that fails its test shows as not connected; it can be renamed and searched', async () => {
  await ThermalPrinterService.savePrinterConnection(printer.record)
  printer.refuse()
  await open()

  await press('Test')
  expect(await answerAlert()).toMatchObject({ title: 'Connection Failed' })
  await screen.findByText('Not connected')

  await press('Configure Counter')
  await screen.findByText(`Port: ${printer.record.port}`)
  await fill('Display Name', '  ')
  await press('Save Name')
  expect(await answerAlert()).toMatchObject({ title: 'Invalid Name' })
  await fill('Display Name', ' Kitchen 1 ')
  await press('Save Name')
  expect(await answerAlert()).toMatchObject({ title: 'Updated' })
  await press('Close')

  await fill('Search printers', 'KIT')
  expect(count('Kitchen 1')).toBe(1)
  await fill('Search printers', 'bar')
  expect([count('No matching printers'), count('Printers (1)')]).toEqual([1, 1])
})

test('while a silent printer is checked, the list shows it and says that it is loading', async () => {
  const radio = attachRadio([{ address: 'AA:01', name: 'GP-58', bonded: true }])
  let answer = (_isOn: boolean) => {}
  radio.isEnabled.mockReturnValueOnce(new Promise((resolve) => (answer = resolve)))
  await ThermalPrinterService.savePrinterConnection({
    connectionType: 'Bluetooth',
    bluetoothAddress: 'AA:01',
  })
  await open()

  await screen.findByText('Bluetooth • AA:01')
  expect([count('Checking printers...'), count('Not connected')]).toEqual([1, 1])
  answer(true)
  await screen.findByText('Connected')
  await waitFor(() => expect(count('Checking printers...')).toBe(0))
})

test('auto-reconnect shows its last five events, and its switch tells whether the change was stored', async () => {
  for (const port of ['1', '2', '3'])
    await ThermalPrinterService.savePrinterConnection({ ...printer.record, port })
  await open()
  await press('Auto-Reconnect ●', 'tab')
  await act(AutoReconnectService.start)
  expect([count('Successfully connected to Counter'), count('Connecting to Counter...')]).toEqual([3, 2])

  jest.spyOn(console, 'error').mockImplementation()
  jest.spyOn(asyncStore, 'setItem').mockRejectedValueOnce(new Error('Disk full'))
  await press('Auto-Reconnect', 'switch')
  expect((await answerAlert()).message).toBe('Failed to update auto-reconnect settings')

  await press('Auto-Reconnect', 'switch')
  expect((await answerAlert()).title).toBe('Auto-Reconnect Disabled')
  expect(count('Service running: No')).toBe(1)
  await press('Auto-Reconnect', 'switch')
  expect((await answerAlert()).title).toBe('Auto-Reconnect Enabled')
  expect(count('Service running: Yes')).toBe(1)
  await press('Update Status')
  expect(await answerAlert()).toEqual({
    title: 'Printer Status',
    message: 'Connected: Counter, Counter, Counter',
  })
})

test('a new profile needs a name and a task, keeps confirmed options, and takes departments from others', async () => {
  const old = await shop.add('pos_departments', { name: 'Old grill', is_active: false, ...here() })
  profiles().assignDepartments('profile-kitchen-default', [old])
  await open()
  await press('Profiles (3)', 'tab')
  await press('Create profile')
  await fill('Profile name', 'Grill')
  await press('Create')
  expect(profiles().profiles).toHaveLength(3)

  await press('Kitchen Tickets', 'switch')
  await press(/^Ticket Options/)
  await press('Remove top margin', 'switch')
  await pressLast('Close')
  await press(/^Ticket Options/)
  await press('Single item per ticket', 'switch')
  await press('Done')
  await press(/^Departments/)
  await screen.findByText('Assigned to Kitchen; selecting transfers it')
  await press('Select all', 'switch')
  await press('Save')
  await press('Create')

  await screen.findByText('Profiles (4)')
  expect(profileNamed('Grill').options).toEqual({
    departmentIds: [old, '__uncategorized__'],
    singleItemPerTicket: true,
    combineIdenticalItems: true,
    printKitchenNames: true,
    removeTopMargin: false,
  })
  expect(profileNamed('Kitchen').options.departmentIds).toEqual([])
})

test('the edit screen stores each change at once, leads to the add screen, and deletes after a question', async () => {
  await open()
  await press('Profiles (3)', 'tab')
  await press('Kitchen enabled', 'switch')
  await press('Kitchen, In-person order tickets')
  await screen.findByText('Inactive')

  await press('Departments, Fallback')
  await press('Uncategorized', 'switch')
  await pressLast('Close')
  expect(await answerAlert('Keep editing')).toMatchObject({ title: 'Discard changes?' })
  await press('Save')
  await screen.findByText('1 Selected')
  await press(/^Ticket Layout Options/)
  await press('Remove top margin', 'switch')
  await pressLast('Close')
  await press('Bills', 'switch')

  await press('No printer selected, Tap to assign a printer')
  await screen.findByText('No printers saved yet')
  expect(count('Disconnect Printer')).toBe(0)
  await press('Connect New Printer')
  await screen.findByText('Add a thermal printer')
  await pressLast('Go back')

  await press('Profile Name, Kitchen')
  await fill('Profile Name', '  ')
  fireEvent(screen.getByLabelText('Profile Name'), 'submitEditing')
  await press('Profile Name, Kitchen')
  await fill('Profile Name', ' Pass ')
  await press('Close')
  expect(profileNamed('Pass')).toMatchObject({
    enabled: false,
    capabilities: { bill_printing: true },
    options: { removeTopMargin: true, departmentIds: ['__uncategorized__'] },
  })

  await press('Pass, In-person order tickets, Bill printing')
  await press('Delete Profile')
  expect((await answerAlert('Delete')).message).toBe('Are you sure you want to delete "Pass"?')
  await screen.findByText('Profiles (2)')
  expect(alerts()).toEqual([])
})
