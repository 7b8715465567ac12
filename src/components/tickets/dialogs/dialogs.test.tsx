/*
 * Drives the merge, split, void, schedule and print dialogs through their rendered controls, with
 * two shared mocks standing for the caller's onClose and onConfirm. The mocks are reset before
 * each test, and onConfirm then succeeds unless a test queues a failure. The tests look at what
 * reaches the mocks: trimmed values, no repeated calls, and no closing where that is the caller's
 * part.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react-native'
import { Modal } from 'react-native'

import { answerAlert } from '@test/notices'
import { fill, press, renderScreen } from '@test/render-screen'
import { signInToShop } from '@test/shop'

import { type MergeCandidate, MergeTicketModal } from './MergeTicketModal'
import { PrintOptionsModal } from './PrintOptionsModal'
import { ScheduleTicketModal } from './ScheduleTicketModal'
import { SplitTicketModal } from './SplitTicketModal'
import { VoidTicketReasonModal } from './VoidTicketReasonModal'

const onClose = jest.fn()
const onConfirm = jest.fn()

/**
 * Calls the handler that Android's Back button reaches through the native modal, since no visible
 * control stands for it.
 */
const goBack = () => act(() => screen.UNSAFE_getByType(Modal).props.onRequestClose())

/** The next confirmation stays under way until the answer is called, and then fails. */
function holdNextConfirmation() {
  // A promise's executor runs at once, so fail already holds the real rejection when the function
  // returns. The caller can then press buttons while the confirmation is pending.
  let fail = () => {}
  onConfirm.mockReturnValueOnce(new Promise((_, reject) => (fail = () => reject(new Error('Refused')))))
  return () => act(async () => fail())
}

beforeAll(() => signInToShop())
beforeEach(() => {
  onClose.mockReset()
  // mockReset also drops queued one-time results, so a failure left unused by one test can't leak
  // into the next. The resolved default has to be set again after it.
  onConfirm.mockReset().mockResolvedValue(undefined)
  // Failures are provoked on purpose here, and their logging would only fill the test output.
  jest.spyOn(console, 'error').mockImplementation()
})

describe('merging', () => {
  const aCandidate = (id: string, over: Partial<MergeCandidate> = {}): MergeCandidate => ({
    id,
    ticket_code: id.toUpperCase(),
    ticket_name: null,
    customer_name: null,
    status: 'active',
    itemCount: 1,
    items: [],
    total_amount: 500,
    discount_amount: 0,
    ...over,
  })
  const tickets = [
    aCandidate('own1'),
    aCandidate('bar2', { ticket_name: 'Window', customer_name: 'Juma' }),
    aCandidate('bar3'),
  ]
  const dialog = (offered = tickets) => (
    <MergeTicketModal currentTicketId="own1" tickets={offered} {...{ onClose, onConfirm }} />
  )

  test('the other tickets are found by code, name or customer', async () => {
    await renderScreen(dialog())
    // Takes the part of the spoken label before the first comma. For bar2 that is the customer,
    // "Juma", although the ticket also has a name, while bar3 has neither and shows its code.
    const titles = () =>
      screen.queryAllByRole('radio').map(({ props }) => props.accessibilityLabel.split(',')[0])
    expect(titles()).toEqual(['Juma', 'BAR3'])
    // " wIN " finds the ticket named Window, so spaces and case don't count. "own" finds nothing
    // because own1 is the current ticket, which can't be merged into itself. It has to come last:
    // the empty message below is checked against its result.
    for (const [text, found] of Object.entries({
      ' wIN ': ['Juma'],
      juma: ['Juma'],
      r3: ['BAR3'],
      own: [],
    })) {
      await fill('Search name or code', text)
      expect(titles()).toEqual(found)
    }
    expect(screen.getByText('No tickets available')).toBeVisible()
  })

  // A search that hides the choice blocks merging but doesn't forget it: clearing the search
  // brings BAR2 back.
  test('only a choice that can be seen is merged', async () => {
    const { rerender } = await renderScreen(dialog())
    await press(/^Juma/, 'radio')
    await fill('Search name or code', 'bar3')
    await press('Merge')
    await press('Clear search')
    expect(screen.getByText('Merging BAR2 into this ticket')).toBeVisible()
    // Now the chosen ticket has left the list altogether, as when it is closed elsewhere, and the
    // old choice must not be sent.
    rerender(dialog([tickets[2]!]))
    await press('Merge')
    expect(onConfirm).not.toHaveBeenCalled()

    await press(/^BAR3/, 'radio')
    await press('Merge')
    expect(onConfirm.mock.calls).toEqual([['bar3']])
  })

  test('a merge under way cannot be left or repeated; one that failed can be tried again', async () => {
    await renderScreen(dialog())
    const fail = holdNextConfirmation()
    await press(/^Juma/, 'radio')
    await press('Merge')
    // A second press straight after the first must not start a second merge.
    fireEvent.press(screen.getByRole('button', { name: 'Merge' }))
    for (const button of ['Cancel', 'Close merge ticket dialog']) await press(button)
    goBack()
    expect(onConfirm).toHaveBeenCalledTimes(1)
    await fail()
    await press('Merge')
    // The second call succeeds, and onClose is still not called: the dialog leaves closing to
    // onConfirm.
    expect(onConfirm.mock.calls).toEqual([['bar2'], ['bar2']])
    expect(onClose).not.toHaveBeenCalled()
  })
})

describe('splitting', () => {
  // Both lines share these fields, and the moves must carry them along unchanged, the note
  // included.
  const soda = { id: 'l1', item_id: 'soda', variation_id: 'large', note: 'No ice' }
  const dialog = (sodas = 2) => (
    <SplitTicketModal
      items={[
        { ...soda, item_name: 'Soda (Large)', variation_name: 'Large', quantity: sodas, total_price: 200 },
        { ...soda, id: 'l2', item_name: 'Tea', variation_name: null, quantity: 1, total_price: 50 },
      ]}
      {...{ onClose, onConfirm }}
    />
  )
  // Lines are addressed by position: 0 is the soda, 1 the tea.
  async function move(line: number) {
    const plus = screen.getAllByRole('button', { name: 'Increase quantity' })[line]!
    await act(async () => fireEvent.press(plus))
  }

  test('something must move and something must stay', async () => {
    await renderScreen(dialog())
    await press('Split')
    // Two sodas and one tea are all there is, so both plus buttons end up disabled and nothing
    // would stay.
    for (const line of [0, 0, 1]) await move(line)
    expect(screen.getAllByRole('button', { name: 'Increase quantity', disabled: true })).toHaveLength(2)
    await press('Split')
    expect(onConfirm).not.toHaveBeenCalled()
    await screen.findByText('At least one item must stay.')
  })

  test('the moves are handed over, and outlast a failure but not other lines', async () => {
    const { rerender } = await renderScreen(dialog())
    await move(0)
    // The items are new objects with the same content, as after a refetch, and the move chosen
    // before must survive them.
    rerender(dialog())
    // One of two sodas at 200 moves, worth 100. The other stays with the tea: 100 + 50 = 150, in 2
    // items.
    for (const text of ['Soda · Large', 'Move 1 · Keep 1', '2 items', '1 item', /150/])
      expect(screen.getByText(text)).toBeVisible()

    onConfirm.mockRejectedValueOnce(new Error('Refused'))
    // A blank name is not sent at all, while " Juma " is sent trimmed.
    await fill('NEW TICKET NAME', '  ')
    await press('Split')
    await fill('NEW TICKET NAME', ' Juma ')
    await press('Split')
    const moves = [{ ...soda, quantity: 1 }]
    expect(onConfirm.mock.calls).toEqual([[{ moves }], [{ moves, newTicketName: 'Juma' }]])

    // With three sodas instead of two the line is no longer the one the move was chosen for, so
    // the move is dropped.
    rerender(dialog(3))
    expect(screen.queryAllByText(/^Move \d/).length).toBe(0)
  })
})

describe('voiding', () => {
  const open = () => renderScreen(<VoidTicketReasonModal ticketName="Window" {...{ onClose, onConfirm }} />)

  // The first press has no reason and the second only a blank note, so neither may reach
  // onConfirm.
  test('needs a reason, and "Other" a note, which goes with no other reason', async () => {
    await open()
    await press('Void ticket')
    await press('Other', 'radio')
    await fill('Add details', '  ')
    await press('Void ticket')
    expect(onConfirm).not.toHaveBeenCalled()

    await fill('Add details', ' Spilt ')
    expect(screen.getByText('7/500')).toBeVisible()
    await press('Void ticket')
    await press('Duplicate ticket', 'radio')
    await press('Void ticket')
    // toEqual treats an undefined note like a missing one, so the second choice passes although
    // its note key is there.
    expect(onConfirm.mock.calls).toEqual([[{ code: 'other', note: 'Spilt' }], [{ code: 'duplicate_ticket' }]])
  })

  test('while it is under way only Back leaves; a failure keeps the reason', async () => {
    await open()
    const fail = holdNextConfirmation()
    await press('Payment issue', 'radio')
    // Once the first press is pending, the other two buttons must do nothing, and neither may the
    // attempt to pick "Other" after them.
    for (const button of ['Void ticket', 'Keep ticket', 'Close void ticket dialog']) await press(button)
    await press('Other', 'radio')
    expect(onClose).not.toHaveBeenCalled()
    // Back is the one way out that stays open during a void, so it must call onClose once.
    goBack()
    expect(onClose).toHaveBeenCalledTimes(1)
    await fail()
    expect(screen.getByRole('radio', { name: 'Payment issue' })).toBeChecked()
  })
})

test('a failed scheduling says so and stays open; one that succeeds closes', async () => {
  await renderScreen(<ScheduleTicketModal ticketName="Window" onSchedule={onConfirm} onClose={onClose} />)
  onConfirm.mockRejectedValueOnce(new Error('Refused'))
  await fill('Schedule Notes (Optional)', ' At six ')
  await press('Schedule')
  expect((await answerAlert()).message).toBe('Failed to schedule ticket. Please try again.')
  expect(onClose).not.toHaveBeenCalled()

  // Blank notes are handed over as undefined, not as an empty string.
  await fill('Schedule Notes (Optional)', '  ')
  await press('Schedule')
  await waitFor(() => expect(onClose).toHaveBeenCalledTimes(1))
  expect(onConfirm.mock.calls).toEqual([['At six'], [undefined]])
})

// Either button only calls its own handler, so the caller decides when the dialog goes away.
test('the print options leave the closing to their caller', async () => {
  const printed: string[] = []
  const [onPrintBill, onPrintTicket] = [() => printed.push('bill'), () => printed.push('ticket')]
  await renderScreen(<PrintOptionsModal {...{ onPrintBill, onPrintTicket, onClose }} />)
  await press('Print Ticket')
  await press('Print Bill')
  expect(printed).toEqual(['ticket', 'bill'])
  expect(onClose).not.toHaveBeenCalled()
})
