/*
 * Runs ticket lines through the bill builder and the printer commands together, to check what ends
 * up on paper.
 */
import { aReceipt } from '@test/receipts'

import { ESCPOSCommands } from '@/services/domain/printing/escpos-commands'
import { toTicketLine } from '@/services/domain/ticket-service/records'

import { buildBillCartItems } from './bill'

test('a bill tells the size of a dish with a long name', () => {
  const dish = { id: '1', quantity: 1, price_per_unit: 9, total_price: 9 }
  const lines = [
    toTicketLine({ ...dish, item_name: 'Grilled tilapia with ugali', variation_name: 'Half a fish' }),
    toTicketLine({ ...dish, item_name: 'Grilled tilapia with ugali', variation_name: 'Regular' }),
  ]
  const bill = ESCPOSCommands.generateBillPayload(aReceipt({ cartItems: buildBillCartItems(lines) }))
  // The long name is cut before its last letter, yet the size survives on a line of its own.
  // "Regular" gets no such line: the rule follows directly.
  expect(bill).toMatch(/tilapia with ugal +\$9<\/b>\n.*\(Half a fish\)\n.*tilapia with ugal +\$9<\/b>\n.*---/)
})
