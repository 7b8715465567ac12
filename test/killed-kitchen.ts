import '../bench/node-variants'

import { KitchenAutoPrinter } from '@/services/domain/printing/kitchen-auto-printer'

import { assignPrinter } from './assign-printer'
import type { TestPrinter } from './printer'
import './short-patience'

/** A register of its own: it sends so many tickets to the kitchen at once, and prints until somebody kills it. */
async function sendTickets({ record, count }: { record: TestPrinter['record']; count: number }) {
  await assignPrinter(record)
  for (let number = 1; number <= count; number++) {
    const meta = { ticketId: `ticket-${number}`, ticketName: `Table ${number}.` }
    void KitchenAutoPrinter.printForNewTicket([{ name: 'Burger', quantity: number }], meta)
  }
  setInterval(() => undefined, 1000)
}

void sendTickets(JSON.parse(process.argv[2]!))
