import { startPrinter } from '@test/printer'
import { ThermalPrinterService as printers } from '.'
import { AutoReconnectService as service } from './auto-reconnect'

async function runOnePass() {
  const outcomes: string[] = []
  service.addEventListener(({ status, error }) => outcomes.push(error ?? status))
  await service.start()
  service.stop()
  return outcomes.at(-1)
}

test('a network printer that has failed is connected again only once it answers, and prints nothing for that', async () => {
  const printer = await startPrinter()
  const isConnected = async () => (await printers.getPrinterById(printer.record.id))?.isConnected
  await printers.savePrinterConnection({ ...printer.record, isConnected: false })
  await printer.switchOff()

  expect(await runOnePass()).toBe('network_unreachable')
  await service.updateAllPrinterStatus()
  expect(await isConnected()).toBe(false)

  await printer.switchOn()
  expect(await runOnePass()).toBe('success')
  expect(await isConnected()).toBe(true)

  // One that works is left alone.
  expect(await runOnePass()).toBe('success')
  await printer.switchOff()
  expect([printer.jobs, printer.countConnections()]).toEqual([[], 1])
})
