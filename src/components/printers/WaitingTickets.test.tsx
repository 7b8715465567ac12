import { screen, waitFor } from '@testing-library/react-native'

import { assignPrinter } from '@test/assign-printer'
import { answerAlert } from '@test/notices'
import { startPrinter } from '@test/printer'
import { press, renderScreen } from '@test/render-screen'
import { signInToShop } from '@test/shop'

import { KitchenAutoPrinter } from '@/services/domain/printing/kitchen-auto-printer'

import { WaitingTickets } from './WaitingTickets'

test('the register says how many tickets wait and why, until they are printed or dropped', async () => {
  await signInToShop()
  const kitchen = await startPrinter('Kitchen')
  await assignPrinter(kitchen.record)
  kitchen.load(0)
  const order = (ticketName: string) =>
    KitchenAutoPrinter.printForNewTicket([{ name: 'Soup' }], { ticketId: ticketName, ticketName })
  for (const ticketName of ['Table 1', 'Table 2', 'Table 3']) await order(ticketName)
  await renderScreen(<WaitingTickets />)

  await press('3 kitchen tickets not printed yet: Kitchen is out of paper')
  await press('Drop Table 2 - Kitchen')
  await answerAlert('Drop')
  await screen.findByText('2 kitchen tickets not printed yet: Kitchen is out of paper')
  kitchen.load()
  await press('Print now')
  const texts = [expect.stringContaining('Table 1'), expect.stringContaining('Table 3')]
  await waitFor(() => expect(kitchen.jobs).toEqual(texts))
  await waitFor(() => expect(screen.queryByText(/not printed yet/)).toBeNull())

  kitchen.load(0)
  await order('Table 4')
  await screen.findByText('1 kitchen ticket not printed yet: Kitchen is out of paper')
  expect(screen.queryByText('Print now')).toBeNull()
  await kitchen.switchOff()
})
