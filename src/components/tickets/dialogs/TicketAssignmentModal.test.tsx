/*
 * Runs the assignment dialog against a test shop, from the press of a button to the stored
 * records. One test assigns a free ticket, the other unassigns a held one with nobody clocked in,
 * and both go through a failed write first to show that the dialog can be used again afterwards.
 */
import { act, screen } from '@testing-library/react-native'

import { answerAlert } from '@test/notices'
import { failNext } from '@test/owner-session'
import { fill, press, renderScreen } from '@test/render-screen'
import { hire, signInToShop, workAs } from '@test/shop'

import { useTeamStore } from '@/store/useTeamStore'

import { TicketAssignmentModal } from './TicketAssignmentModal'

async function open({ isAssigned }: { isAssigned: boolean }) {
  // Keeps the errors that the tests provoke out of the output.
  jest.spyOn(console, 'error').mockImplementation()
  const shop = await signInToShop()
  // The waiter is hired before the manager starts work, and the manager is the one expected as
  // assigned_by below.
  const [waiter, manager] = [await hire('cashier', 'Juma'), await workAs('manager')]
  const assigned_to = isAssigned ? waiter.id : null
  const id = await shop.add('saved_orders', { location_id: shop.locationId, assigned_to })
  const told = { onClose: jest.fn(), onAssignmentComplete: jest.fn() }
  await renderScreen(
    <TicketAssignmentModal ticketId={id} ticketName="Window" currentAssignedTo={assigned_to} {...told} />,
  )
  return { shop, waiter, manager, ...told }
}

/** The write is repeated twice before it is given up. */
async function failEveryTry(userId: string) {
  // Three failures use up the first try and both repeats. With only two, the last repeat would
  // succeed and no failure would be told.
  for (let tries = 0; tries < 3; tries++) await failNext(userId, 'PATCH', 'saved_orders')
}

test('a ticket is assigned with a note, also after a failure', async () => {
  const { shop, waiter, manager, onClose, onAssignmentComplete } = await open({ isAssigned: false })
  expect(screen.queryAllByText('Unassign').length).toBe(0)
  await press('Assign')
  await screen.findByText('Select a team member first.')
  await press('Juma, Cashier', 'radio')
  // The outer spaces are there to show that the note is stored trimmed.
  await fill('Assignment Notes (Optional)', ' Her table ')
  await failEveryTry(shop.userId)
  await press('Assign')
  expect((await answerAlert()).message).toBe('Failed to assign ticket. Please try again.')
  expect(onClose).not.toHaveBeenCalled()

  // Nothing is chosen or typed again: the member and the note must have outlived the failure.
  await press('Assign')
  expect((await answerAlert()).message).toBe('Ticket "Window" has been assigned successfully.')
  expect(await shop.read('ticket_assignments')).toMatchObject([
    { assigned_to: waiter.id, assigned_by: manager.id, notes: 'Her table' },
  ])
  expect(onAssignmentComplete).toHaveBeenCalledTimes(1)
  expect(onClose).toHaveBeenCalledTimes(1)
})

test('with nobody clocked in a ticket is not reassigned, but can be unassigned', async () => {
  const { shop } = await open({ isAssigned: true })
  expect(await screen.findByRole('radio', { name: /^Juma/ })).toBeChecked()
  // Inside act, so that the open dialog has rendered without a current member before the next
  // press.
  act(() => useTeamStore.setState({ currentTeamMember: null }))
  await press('Reassign')
  expect((await answerAlert()).message).toBe('Unable to determine current team member.')

  await press('Unassign')
  // Backing out of the question ends this attempt, so the failures set up next are left for the
  // one that follows.
  await answerAlert('Cancel')
  await failEveryTry(shop.userId)
  await press('Unassign')
  await answerAlert('Unassign')
  expect((await answerAlert()).message).toBe('Failed to unassign ticket. Please try again.')

  await press('Unassign')
  await answerAlert('Unassign')
  expect((await answerAlert()).message).toBe('Ticket has been unassigned.')
  expect(await shop.read('saved_orders')).toMatchObject([{ assigned_to: null }])
  // Nobody was clocked in, hence the null; the note does not come from the dialog's own field,
  // which was left empty.
  expect(await shop.read('ticket_assignments')).toMatchObject([
    { assigned_by: null, notes: 'Ticket unassigned' },
  ])
})
