import { attachRadio } from '@test/bluetooth'
import { startPrinter, type TestPrinter } from '@test/printer'
import { until } from '@test/until'

import net from 'node:net'

import { ThermalPrinterService as service } from '..'
import { toPrinterBytes } from '../bridge'
import { normalizeBluetoothPrinter } from '../saved-printers/record'
import { compactPrinterFeed } from './paper-feed'

const FEED_50_MM = '\x1bJ\xff\x1bJ\x91'
const INIT = '\x1b@'
const plainJob = (text: string) => `${INIT}${text}\n\n\n\n\n\n${FEED_50_MM}`

test.each([
  {
    why: 'markup',
    text: "[C]<font size='big'><b>A</b></font>\n\n[R]B\n[L]C\n",
    bytes:
      '\x1b@\x1ba\x01\x1d!\x11\x1bE\x01A\x1bE\x00\x1d!\x00\n\x1ba\x00\n\x1ba\x02B\n\x1ba\x00\x1ba\x00C\n',
  },
  {
    why: 'commands after markup',
    text: '[L]A\n\x1bd\n\x1dV\x01',
    bytes: '\x1b@\x1ba\x00A\n\x1bd\n\x1dV\x01',
  },
  { why: 'commands alone', text: '\x1b@\x1d!\x11A\xff\x00\n', bytes: '\x1b@\x1d!\x11A\xff\x00\n' },
  { why: 'a letter whose low byte is ESC', text: 'ěp😀', bytes: '\x1b@?p?' },
])('the bridge: $why', ({ text, bytes }) => {
  expect(toPrinterBytes(text, { autoCut: false, mmFeedPaper: 0 })).toBe(bytes)
})

test.each([
  ['\r\n\n\x1b@\n\nA', '\x1b@A'],
  ['A\x1bd\x06\x1dVB\x00', 'A\x1bd\x04\x1dVB\x00'],
  ['A\n\n\n\x1dV\x01', 'A\n\n\n\n\x1dV\x01'],
  [`A${'\n'.repeat(7)}`, `A${'\n'.repeat(5)}`],
])('compactPrinterFeed(%j)', (text, compact) => expect(compactPrinterFeed(text)).toBe(compact))

describe('over the network', () => {
  let printer: TestPrinter
  const isConnected = async () => (await service.getPrinterById(printer.record.id))?.isConnected

  beforeEach(async () => {
    printer = await startPrinter()
    await service.savePrinterConnection(printer.record)
  })
  afterEach(async () => {
    await service.removePrinter(printer.record.id)
    await printer.switchOff()
  })

  test.each([
    { name: 'Counter', text: 'abc', job: plainJob('abc') },
    { name: 'GP-80', text: 'abc', job: `${INIT}abc\n\n\n\x1bJp` },
    { name: 'g 58', text: '\nabc', job: `${INIT}abc\n\n\n\x1bJp` },
    { name: 'Counter', text: 'abc\x1dVB\x00', job: `${INIT}abc\x1dVB\x00` },
  ])('$name is fed its own length of paper', async ({ name, text, job }) => {
    await service.printRawTextWithPrinter({ ...printer.record, name }, text)
    expect(printer.jobs).toEqual([job])
  })

  test('one that is busy is tried again until it is free, for a while', async () => {
    printer.refuse(3)
    expect(await service.printRawTextWithPrinter(printer.record, 'abc')).toBe(true)
    expect(printer.jobs).toEqual([plainJob('abc')])
    expect(await isConnected()).toBe(true)

    printer.refuse()
    await expect(service.printRawTextWithPrinter(printer.record, 'abc')).rejects.toThrow(
      'Counter cannot be reached.',
    )
    expect(await isConnected()).toBe(false)
  })

  test('one that does not answer is looked for three times, unless it has failed before', async () => {
    const dial = jest.spyOn(net, 'createConnection')
    const sleepFor = (times: number) => {
      for (let n = 1; n <= times; n++)
        dial.mockImplementationOnce(() => new net.Socket().destroy(new Error('No route to host')))
    }
    const print = (isConnected = true) =>
      service.printRawTextWithPrinter({ ...printer.record, isConnected }, 'abc')
    sleepFor(2)
    await print()
    expect(printer.jobs).toEqual([plainJob('abc')])
    sleepFor(3)
    await expect(print()).rejects.toThrow('Counter cannot be reached.')
    sleepFor(1)
    await expect(print(false)).rejects.toThrow('Counter cannot be reached.')
    expect(printer.countConnections()).toBe(1)
  })

  test.each([
    { why: 'is out of paper', fail: () => printer.load(0) },
    { why: 'is open', fail: () => printer.openCover(true) },
  ])('a printer that $why gets nothing, and those behind learn it at once', async ({ why, fail }) => {
    fail()
    const prints = [1, 2, 3].map((n) => service.printRawTextWithPrinter(printer.record, `${n}`))
    for (const print of prints) await expect(print).rejects.toThrow(`Counter ${why}.`)
    expect(printer.countConnections()).toBe(1)
    printer.openCover(false)
    printer.load()
    await service.printRawText('4')
    expect(printer.jobs).toHaveLength(1)
  })

  test('of four jobs at once, one to a dead printer, the other three come whole and in order', async () => {
    const dead = await startPrinter()
    await dead.switchOff()
    const long = 'A'.repeat(300_000)
    const outcomes = await Promise.allSettled([
      service.printRawTextWithPrinter(printer.record, long),
      service.printRawTextWithPrinter(dead.record, 'B'),
      service.printRawText('C'),
      service.printRawTextWithPrinter(printer.record, 'D'),
    ])
    expect(outcomes.map(({ status }) => status)).toEqual(['fulfilled', 'rejected', 'fulfilled', 'fulfilled'])
    expect(printer.jobs).toEqual([long, 'C\n\n\n\n\n', 'D'].map(plainJob))
  })

  test('a test page is tried once, is cut, and takes no command from a name', async () => {
    const testPage = () => service.testNetworkConnection('127.0.0.1', printer.record.port, 'Bar\x1bp')
    printer.refuse(1)
    await expect(testPage()).rejects.toThrow()
    await testPage()
    expect(printer.jobs).toEqual([expect.stringContaining('Printer: Barp\n')])
    expect(printer.jobs[0]).toMatch(/=\n\x1ba\x00\n\n\x1bJ\xa0\x1dV\x01$/)
  })
})

test.each([
  { name: 'GP-58', narrow: true },
  { name: 'Kitchen 58 mm', narrow: true },
  { name: '192.168.1.58', narrow: false },
  { name: '10.0.58.7:9100', narrow: false },
  { name: 'AA:BB:58:DD:EE:01', narrow: false },
  { name: 'MPT-III_3582', narrow: false },
  { name: 'Kitchen', deviceName: 'GP-58', narrow: true },
  { name: 'Kitchen 80', deviceName: 'GP-5890', narrow: false },
])('the paper of "$name" ($deviceName) is narrow: $narrow', ({ narrow, ...printer }) => {
  expect(service.getPrinterConfig(printer).printerNbrCharactersPerLine).toBe(narrow ? 32 : 42)
})

const LONG = `${'A long bill. '.repeat(1000)}END\x1dV\x01`

test.each([
  { why: 'says when it has printed', model: {} },
  { why: 'says only how it is', model: { knowsOnlyStatus: true } },
  { why: 'says nothing', model: { answers: false } },
])(
  'a long bill is whole on paper before it counts as printed, on a slow printer that $why',
  async ({ model }) => {
    const slow = await startPrinter('Slow', { ...model, buffer: 4096, pace: 400 })
    await service.printRawTextWithPrinter(slow.record, LONG)
    expect(slow.jobs.map((job) => job === INIT + LONG)).toEqual([true])
    await slow.switchOff()
  },
)

test('a roll that ends within a bill is waited for, and the bill comes once', async () => {
  const printer = await startPrinter('Slow', { pace: 400 })
  printer.load(2000)
  const printing = service.printRawTextWithPrinter(printer.record, LONG)
  await until(async () => printer.isWaitingForPaper())
  printer.load()
  expect(await printing).toBe(true)
  expect(printer.jobs.map((job) => job === INIT + LONG)).toEqual([true])
  await printer.switchOff()
})

test('a roll that ends within a bill is noticed too on a printer that says only how it is', async () => {
  const printer = await startPrinter('Slow', { knowsOnlyStatus: true, pace: 15 })
  const print = (text: string) => service.printRawTextWithPrinter(printer.record, text, { timeout: 100 })
  await print('It is known from here on.\x1dV\x01')
  printer.load(600)
  await expect(print(`${'A bill. '.repeat(150)}\x1dV\x01`)).rejects.toThrow('Slow is out of paper')
  await printer.switchOff()
})

test('a bill that was half on paper when the printer went off is not printed again by itself', async () => {
  const printer = await startPrinter('Slow', { pace: 50 })
  const printing = service.printRawTextWithPrinter(printer.record, LONG)
  const outcome = expect(printing).rejects.toThrow(/^Slow (was cut off|did not take all)\.$/)
  await until(async () => printer.isHalfway())
  await printer.switchOff()
  await printer.switchOn()
  await outcome
  expect([printer.jobs, printer.countConnections()]).toEqual([[], 1])
  await printer.switchOff()
})

test.each([
  { why: 'says when it has printed', model: {} },
  { why: 'says only how it is', model: { knowsOnlyStatus: true } },
  { why: 'says nothing', model: { answers: false } },
])('a receipt has printed on a printer that ends the connection at the cut and $why', async ({ model }) => {
  const printer = await startPrinter('Cutter', { ...model, atCut: 'ends', pace: 400 })
  for (const text of ['A', 'B']) await service.printRawTextWithPrinter(printer.record, `${text}\x1dV\x01`)
  expect(printer.jobs).toEqual([`${INIT}A\x1dV\x01`, `${INIT}B\x1dV\x01`])
  await printer.switchOff()
})

test('a silent printer that breaks a connection off is not believed to have printed', async () => {
  const printer = await startPrinter('Silent', { answers: false })
  printer.drop(1)
  const print = () => service.printRawTextWithPrinter(printer.record, 'A\x1dV\x01')
  await expect(print()).rejects.toThrow('Silent was cut off.')
  await print()
  expect(printer.jobs).toHaveLength(1)
  await printer.switchOff()
})

test.each([
  ['No saved printer found. Configure one in Settings.', () => service.printRawText('A')],
  ['No saved Bluetooth printer found.', () => service.printCustomContentBluetooth('A')],
  ['Bluetooth printer address is required.', () => service.testBluetoothConnection(' ')],
  [
    'Network printer IP address and port are required.',
    () => service.testNetworkConnection('10.0.0.5', '99999', 'A'),
  ],
])('fails with: %s', (message, print) => expect(print()).rejects.toThrow(message))

describe('over Bluetooth', () => {
  const direct = `${INIT}A\n\n\n\n\n\n`
  const bridged = `\x1b@\x1ba\x00\x1bE\x01A\x1bE\x00\n\n\n\n\n\n${FEED_50_MM}`

  function setUp(
    transportType: string | undefined,
    failures: number,
    bluetoothAddress = 'AA:BB:CC:DD:EE:01',
  ) {
    const radio = attachRadio([{ address: bluetoothAddress }])
    for (let n = 1; n <= failures; n++) radio.write.mockRejectedValueOnce(new Error(`Write ${n} failed.`))
    const printer = normalizeBluetoothPrinter({ bluetoothAddress, transportType })
    return { radio, print: () => service.printRawTextWithPrinter(printer, '[L]<b>A</b>') }
  }

  test.each([
    { why: 'an old record is written to directly', failures: 0, job: direct },
    { why: 'the bridge takes over from the direct write', type: 'Classic', failures: 1, job: bridged },
    { why: 'BLE starts with the bridge', type: 'BLE', failures: 0, job: bridged },
    {
      why: 'but not on a Gprinter',
      type: 'BLE',
      address: 'DC:1D:30:00:00:01',
      failures: 0,
      job: `${INIT}A\n\n\n`,
    },
    { why: 'a direct write is the last resort', type: 'BLE', failures: 3, job: direct },
  ])('$why', async ({ type, failures, address, job }) => {
    const { radio, print } = setUp(type, failures, address)
    await print()
    expect(radio.printed).toEqual([job])
  })

  test('what may have printed is not sent again', async () => {
    const { radio, print } = setUp('Classic', 0)
    radio.write.mockResolvedValueOnce(undefined).mockRejectedValueOnce(new Error('Link lost'))
    await expect(print()).rejects.toThrow('Bluetooth Printer did not take all.')
    expect(radio.printed).toEqual([])
  })

  test('one that is out of reach comes with advice', async () => {
    const { radio, print } = setUp('Classic', 0)
    radio.connect.mockRejectedValue(new Error('Socket closed'))
    radio.isConnected.mockResolvedValue(false)
    await expect(print()).rejects.toThrow(
      'Bluetooth Printer cannot be reached. Make sure the printer is paired in system Bluetooth settings, powered on, and not connected to another phone/tablet.',
    )
  })

  test('a printer that answers over Bluetooth is asked before and after', async () => {
    const { radio, print } = setUp('Classic', 0)
    const said: string[] = []
    radio.read.mockImplementation(async () => said.splice(0).join(''))
    radio.write.mockImplementation(async (_address, bytes) => {
      if (bytes.startsWith('\x10\x04')) said.push('\x12\x12\x72')
      else radio.printed.push(bytes)
    })
    await expect(print()).rejects.toThrow('Bluetooth Printer is out of paper.')
    expect(radio.printed).toEqual([])
  })
})
