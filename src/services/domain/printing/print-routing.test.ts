import { startPrinter, type TestPrinter } from '@test/printer'
import { aReceipt, printedAt } from '@test/receipts'
import { until } from '@test/until'

import { usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'
import type { OnlineOrder } from '@/types/online-order'

import { ThermalPrinterService as service } from '.'
import { OnlineOrderAutoPrinter } from './online-order-auto-printer'

const profiles = usePrinterProfilesStore.getState
let counter: TestPrinter
let kitchen: TestPrinter

beforeEach(async () => {
  for (const method of ['warn', 'error'] as const) jest.spyOn(console, method).mockImplementation()
  counter = await startPrinter()
  kitchen = await startPrinter('Kitchen')
  for (const { record } of [counter, kitchen]) await service.savePrinterConnection(record)
  await service.getSavedPrinters()
  for (const { id, name } of profiles().profiles) {
    profiles().updateProfile(id, {
      enabled: true,
      assignedPrinterId: (name === 'Kitchen' ? kitchen : counter).record.id,
    })
  }
})

afterEach(async () => {
  for (const printer of [counter, kitchen]) {
    await service.removePrinter(printer.record.id)
    await printer.switchOff()
  }
})

const left = (text: string) => `\x1ba\x00${text}\n`
const centred = (text: string) => `\x1ba\x01${text}\n\x1ba\x00`
const bold = (text: string) => `\x1bE\x01${text}\x1bE\x00`
const INIT = '\x1b@'
const CUT = '\n\x1bd\x05\x1dV\x01'
/** 50 mm at 203 dpi. */
const FEED = '\x1bJ\xff\x1bJ\x91'
const DOUBLE = '='.repeat(42)
const SINGLE = '-'.repeat(42)
const ITEMS_HEAD = left(bold('Qty  Item Description                Price')) + left(SINGLE)
const DATE = left(`Date: ${printedAt.toLocaleDateString()}`)
const TIME = left(
  `Time: ${printedAt.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' }).replace(/\s/g, ' ')}`,
)

test('the receipt of a sale', async () => {
  const taxDetails = [{ name: 'VAT', method: 'additive', amount: 1620 }]
  const cartItems = [
    {
      name: 'Café',
      variationName: 'Large',
      quantity: 2,
      price: 5000,
      totalPrice: 10000,
      note: 'Hot',
      taxAmount: 1620,
      taxDetails,
    },
  ]
  await service.printReceiptByFunction(
    aReceipt({
      cartItems,
      amount: 10620,
      discountAmount: 1000,
      contactEmail: 'a@b.co',
      contactPhone: '0755',
      transactionId: '77',
    }),
  )
  const expected = [
    INIT + centred(bold('HARBOUR GRILL')) + centred(DOUBLE),
    centred('Email: a@b.co') + centred('Phone: 0755') + '\n',
    centred(bold('SALES RECEIPT')) + centred(DOUBLE),
    left('Server: Ada') + left(SINGLE) + ITEMS_HEAD,
    left(bold('2x   Cafe (Large)                  $10,000')),
    left('  Hot') + left('    @ $5,000 each') + left(SINGLE),
    left('Sub Total:                         $10,000'),
    left('Discount Total:                    -$1,000'),
    left('VAT (Exclusive)                     $1,620'),
    left(DOUBLE),
    left(bold('Total:                             $10,620')),
    left('Cash                               $10,620'),
    left(DOUBLE) + '\n',
    centred(bold('Pleasure doing business with you')) + centred(SINGLE) + '\n',
    centred('#R-1') + centred('ID: 77') + centred('05/03/2026 14:07  Ada') + centred(DOUBLE) + '\n',
    CUT,
  ]
  expect(counter.jobs).toEqual([expected.join('')])
})

test('an unpaid bill', async () => {
  const modifiers = [
    { name: 'Cheese', type: 'addon', quantity: 2, price: 1 },
    { name: 'No onions', type: 'modifier', quantity: 1, price: 0 },
  ]
  const cartItems = [{ name: 'Burger', totalPrice: 7, modifiers }]
  await service.printReceiptByFunctionName(
    'bill',
    aReceipt({ paymentMethod: 'UNPAID BILL', cartItems, amount: 6, discountAmount: 1, customerName: 'Juma' }),
  )
  const expected = [
    INIT + centred(bold('HARBOUR GRILL')) + centred(DOUBLE) + '\n',
    centred(bold('UNPAID BILL')) + centred(DOUBLE),
    left('Bill #: #R-1') + DATE + TIME + left('Server: Ada') + left('Customer: Juma') + '\n',
    ITEMS_HEAD,
    left(bold('1x   Burger                             $7')),
    left('  + 2x Cheese                           $1'),
    left('  - No onions') + left(SINGLE),
    left('Sub Total:                              $7'),
    left('Discount:                              -$1'),
    left(DOUBLE),
    left(bold('TOTAL DUE:                              $6')),
    left(DOUBLE) + '\n',
    centred(bold('THANK YOU')) + centred('Please settle payment at the counter') + centred(SINGLE) + '\n',
    centred('R-1') + centred('05/03/2026 14:07  Ada') + centred(DOUBLE) + '\n',
    CUT,
  ]
  expect(counter.jobs).toEqual([expected.join('')])
})

test('an online order, whose notes try to open the cash drawer', async () => {
  await service.printReceiptByFunctionName('kitchen_ticket', {
    ...aReceipt({ paymentMethod: 'ONLINE ORDER', paymentType: 'Delivery', amount: 12, contactPhone: '0755' }),
    orderType: 'delivery',
    deliveryAddress: 'Hill Road\n4',
    deliveryNotes: '<b>Ring',
    customerNotes: '\x1bp\x00 ěp',
  })
  const expected = [
    INIT + centred(`\x1d!\x11${bold('ONLINE ORDER')}\x1d!\x00`) + centred(DOUBLE),
    centred('Phone: 0755') + centred('Address: Hill Road 4') + '\n',
    centred(bold('DELIVERY ORDER')) + centred(DOUBLE),
    left('Order #: #R-1') + DATE + TIME + left('Received by: Ada') + left('Type: Delivery'),
    left('Delivery notes: (b)Ring') + left('Order notes: p ep') + '\n',
    ITEMS_HEAD,
    left(bold('2x   Burger                            $10')),
    left('    @ $5 each') + left(SINGLE),
    left('Sub Total:                             $10'),
    left('Delivery fee:                           $2'),
    left(DOUBLE),
    left(bold('TOTAL:                                 $12')),
    left(DOUBLE) + '\n',
    centred(bold('PREPARE ONLINE ORDER')) +
      centred('Delivery order received online') +
      centred(SINGLE) +
      '\n',
    centred('R-1') + centred('05/03/2026 14:07  Ada') + centred(DOUBLE),
    '\n'.repeat(6 + 5) + FEED,
  ]
  expect(kitchen.jobs).toEqual([expected.join('')])
  expect(counter.jobs).toEqual([])
})

test('an online order that the kitchen has on half a roll comes to the counter marked as a copy', async () => {
  const order = {
    id: 'order-1',
    order_type: 'pickup',
    customer_name: 'Fatma',
    created_at: printedAt.toISOString(),
  }
  const ware = { name: 'Soda', quantity: 2, unitPrice: 1000, totalPrice: 2000 }
  kitchen.load(100)
  await OnlineOrderAutoPrinter.printOnlineOrder(
    { ...order, subtotal_amount: 2000, total_amount: 2000, line_items: [ware] } as unknown as OnlineOrder,
    [],
    { ticketId: 'ticket-1', ticketCode: 'ONL-1' },
  )
  kitchen.load()
  await until(async () => kitchen.jobs.length > 0)
  const isMarked = (job: string) => job.includes('may be a second copy')
  expect([...counter.jobs, ...kitchen.jobs].map(isMarked)).toEqual([true, false])
})

test.each([
  { paymentMethod: 'unpaid bill', heading: 'SALES RECEIPT', isCut: true },
  { paymentMethod: 'Cash', heading: 'SALES RECEIPT', isCut: false },
  { paymentMethod: 'UPDATE TICKET', heading: '*** REPRINT ***', isCut: false },
])('layout and cut of "$paymentMethod"', async ({ paymentMethod, heading, isCut }) => {
  await service.printReceiptByProfileId('profile-receipt-default', aReceipt({ paymentMethod }))
  expect(counter.jobs[0]).toContain(heading)
  expect(counter.jobs[0]!.includes(CUT)).toBe(isCut)
})

test.each(['Cash', 'UNPAID BILL', 'ONLINE ORDER', 'UPDATE TICKET'])(
  'on 58 mm paper no line of "%s" is broken by the printer',
  async (paymentMethod) => {
    await service.renamePrinter(counter.record.id, 'XP-58')
    const cartItems = [{ name: 'Grilled chicken with chips', quantity: 2, price: 12500, totalPrice: 25000 }]
    const contactEmail = 'orders@harbour-grill.example'
    await service.printReceiptByProfileId(
      'profile-receipt-default',
      aReceipt({ paymentMethod, cartItems, amount: 25000, contactEmail }),
    )
    const lines = counter.jobs[0]!.replace(/\x1b@|\x1b[aEdJ][^]|\x1d![^]|\x1dV(\x01|B\x00)/g, '').split('\n')
    expect(lines.filter((line) => line.length > 32)).toEqual([])
    if (paymentMethod !== 'UPDATE TICKET') expect(lines).toContain('Sub Total:               $25,000')
  },
)

test('each missing link of a route has its own message', async () => {
  const print = () => service.printReceiptByFunction(aReceipt())
  await service.removePrinter(counter.record.id)
  await expect(print()).rejects.toThrow('No enabled profile with assigned printer')
  profiles().assignPrinter('profile-receipt-default', 'gone')
  await expect(print()).rejects.toThrow('Assigned printer not found for profile')
  profiles().toggleEnabled('profile-receipt-default', false)
  await expect(print()).rejects.toThrow('No enabled receipt printer profile is configured')
  await expect(service.printRawTextByFunction('label', 'x')).rejects.toThrow(
    'No enabled printer profile found for function: label',
  )
})

test('a receipt sent straight to an address is cut by the bridge', async () => {
  await service.printReceiptNetwork(aReceipt(), kitchen.record.ipAddress, kitchen.record.port)
  expect(kitchen.jobs[0]).toMatch(/SALES RECEIPT[^]*\x1bJ\xa0\x1dV\x01$/)
  await expect(service.printReceiptBluetooth(aReceipt(), ' ')).rejects.toThrow(
    'Bluetooth printer address is required.',
  )
})
