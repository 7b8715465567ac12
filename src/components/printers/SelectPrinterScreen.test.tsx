import { screen, waitFor } from '@testing-library/react-native'

import { Text } from 'react-native'

import { attachRadio } from '@test/bluetooth'
import { answerAlert } from '@test/notices'
import { press, renderScreen } from '@test/render-screen'
import { signInToShop } from '@test/shop'

import { ThermalPrinterService } from '@/services/domain/printing'
import { attachBluetooth } from '@/services/platform/device/bluetooth.node'

import { SelectPrinterScreen } from './SelectPrinterScreen'

beforeEach(() => signInToShop())
afterEach(() => attachBluetooth(null))

test('it lists what is there, and the one that is chosen is saved', async () => {
  attachRadio([
    { address: 'AA:01', name: 'Speaker', bonded: true },
    { address: 'AA:02', name: 'GP-58', bonded: true },
    { address: 'AA:03', name: 'Not paired' },
  ])
  const { router } = await renderScreen(<SelectPrinterScreen />)
  await screen.findByText('GP-58')
  expect(screen.getAllByText(/^Bluetooth • /).map(({ props }) => props.children)).toEqual([
    'Bluetooth • AA:02',
    'Bluetooth • AA:01',
  ])
  await press(/^GP-58/)
  await waitFor(() => expect(router.back).toHaveBeenCalledTimes(1))
  expect(await ThermalPrinterService.getSavedPrinters()).toMatchObject([{ name: 'GP-58' }])
})

test('a printer that is connected after the screen was left closes no other one', async () => {
  const printer = { address: 'AA:02', name: 'GP-58', bonded: true }
  const { connect } = attachRadio([printer])
  let answer = () => {}
  connect.mockImplementationOnce(() => new Promise((resolve) => (answer = () => resolve(printer))))
  const { router, rerender } = await renderScreen(<SelectPrinterScreen />)
  await press(/^GP-58/)
  await waitFor(() => expect(connect).toHaveBeenCalled())
  rerender(<Text>Sale</Text>)
  answer()
  await screen.findByText('GP-58 is now connected and saved.')
  expect(router.back).not.toHaveBeenCalled()
})

test('without a printer it says so', async () => {
  attachRadio()
  await renderScreen(<SelectPrinterScreen />)
  await screen.findByText('No printers found')
  attachBluetooth(null)
  await press('Scan')
  expect(await answerAlert()).toMatchObject({ title: 'Scan Failed' })
})
