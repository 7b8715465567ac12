import { describeStoredTicket, type StoredTicketFacts } from './ticket-notices'

const NOTHING = { printsTickets: false, printsReceivedTickets: false }
const OWN_TICKETS = { printsTickets: true, printsReceivedTickets: false }
const ALL_TICKETS = { printsTickets: true, printsReceivedTickets: true }

/** A till with a printer in the kitchen. */
const till: StoredTicketFacts = {
  name: 'Juma',
  isUpdate: true,
  contradictsSlips: false,
  slip: 'printed',
  hasPrinter: true,
  leavesOut: false,
  here: OWN_TICKETS,
  others: null,
  isOnline: true,
}
/** A waiter's phone. Other registers may print what it orders. */
const phone: StoredTicketFacts = { ...till, slip: 'failed', hasPrinter: false, here: NOTHING }

const UPDATED = 'Ticket "Juma" has been updated successfully'
const SENT = `${UPDATED} and new items sent to kitchen printers.`
const ONLY_SOME = ' This register prints only for the departments chosen in its ticket settings.'
const NO_PRINTER = ' This register has no kitchen printer.'
const SWITCH_ON =
  ' To print it, the register with the kitchen printer must be running, with "Auto-print received tickets" switched on.'

test.each([
  {
    why: 'a new ticket is on paper',
    known: { ...till, isUpdate: false },
    notice: 'Ticket "Juma" has been saved successfully and sent to kitchen printers.',
  },
  { why: 'a round is on paper', known: till, notice: SENT },
  { why: 'the printer is slow', known: { ...till, slip: 'under way' }, notice: `${UPDATED}.` },
  {
    why: 'the printer has failed, which is told later',
    known: { ...till, slip: 'failed' },
    notice: `${UPDATED}.`,
  },
  { why: 'this till prints for the bar only', known: { ...till, leavesOut: true }, notice: SENT + ONLY_SOME },
  {
    why: 'it was to print nothing',
    known: { ...till, leavesOut: true, slip: null },
    notice: `${UPDATED}.`,
  },
  { why: 'a till prints for the phone', known: { ...phone, others: ALL_TICKETS }, notice: `${UPDATED}.` },
  {
    why: 'a till prints only its own tickets, or is switched off',
    known: { ...phone, others: OWN_TICKETS },
    notice: `${UPDATED}.${SWITCH_ON}`,
  },
  {
    why: 'no till prints for the kitchen',
    known: { ...phone, others: NOTHING },
    notice: `${UPDATED}.${NO_PRINTER}`,
  },
  { why: 'a till may print for it', known: phone, notice: `${UPDATED}.` },
  { why: 'no till hears of it', known: { ...phone, isOnline: false }, notice: `${UPDATED}.${NO_PRINTER}` },
  {
    why: 'no till prints for it, but it has no new dish',
    known: { ...phone, others: OWN_TICKETS, slip: 'skipped' },
    notice: `${UPDATED}.`,
  },
] as const)('what is said of a stored ticket: $why', ({ known, notice }) => {
  expect(describeStoredTicket(known)).toEqual({ notice, warning: null })
})

const CHANGED = 'Tell the kitchen what has changed on "Juma"'
const ONLY_NEW = `${CHANGED}: only new items are printed.`

test.each([
  { why: 'it has a slip from here', known: till, warning: ONLY_NEW },
  { why: 'it has slips of earlier rounds', known: { ...till, slip: null }, warning: `${CHANGED}.` },
  { why: 'new dishes are not printed either', known: { ...till, slip: 'failed' }, warning: `${CHANGED}.` },
  { why: 'this till never prints', known: { ...till, slip: null, here: NOTHING }, warning: null },
  { why: 'this till tells each change by name', known: { ...till, here: ALL_TICKETS }, warning: null },
  {
    why: 'this till tells only those of the bar by name',
    known: { ...till, here: ALL_TICKETS, leavesOut: true },
    warning: ONLY_NEW,
  },
  { why: "a till prints the phone's rounds", known: { ...phone, others: ALL_TICKETS }, warning: ONLY_NEW },
  { why: 'a till prints only its own', known: { ...phone, others: OWN_TICKETS }, warning: `${CHANGED}.` },
  { why: 'no register prints', known: { ...phone, others: NOTHING }, warning: null },
  { why: 'another may have printed', known: phone, warning: ONLY_NEW },
  { why: 'the phone has lost the network', known: { ...phone, isOnline: false }, warning: `${CHANGED}.` },
  { why: 'nobody knows of a slip', known: { ...phone, slip: null }, warning: null },
] as const)('who tells the kitchen of a dish that was changed or taken off: $why', ({ known, warning }) => {
  expect(describeStoredTicket({ ...known, contradictsSlips: true }).warning).toBe(warning)
})
