import {
  addUnits,
  countUnits,
  expectTexts,
  expectUnits,
  type Kind,
  kindOf,
  listUnits,
  numberOf,
  type Units,
} from './ledger'
import type { Notebook } from './notebook'
import type { SeenTicket } from './orders'

export interface StoredPayment {
  clientTxnId: string
  amount: number
  status: string
  /** What its own lines come to. */
  linesTotal: number
  /** By dish, without options and notes. */
  sold: Units
}

/** How the evening has ended. */
export interface Books {
  tickets: SeenTicket[]
  payments: StoredPayment[]
  /** By dish: what is gone from the stock of the backend and of each register. */
  goneFromStock: Record<string, Units>
}

/** What the waiters have done. */
type Happened = Pick<Notebook, 'deeds' | 'wordings' | 'charges' | 'splitKinds' | 'labelOf'>

const hasUnits = (units: Units) => Object.keys(units).length > 0

const total = (lines: SeenTicket['lines']) => lines.reduce((sum, line) => sum + line.total, 0)

/** All that is wrong, each in words that begin with its class. */
export function audit(books: Books, { deeds, wordings, charges, splitKinds, labelOf }: Happened): string[] {
  const { tickets, payments } = books
  const wrongs: string[] = []
  const unitsOn = (...statuses: string[]) =>
    countUnits(tickets.filter(({ status }) => statuses.includes(status)).flatMap(({ lines }) => lines))
  const [open, completed, voided] = [unitsOn('active'), unitsOn('completed'), unitsOn('voided')]
  const all = addUnits(open, completed, voided)
  const counted = payments.filter(({ status }) => status !== 'Paid Twice')
  const countedCharges = counted.flatMap(({ clientTxnId }) => charges[clientTxnId] ?? [])
  const paid = addUnits(...countedCharges.map(({ units }) => units))
  const neverSaved = addUnits(...countedCharges.map((charge) => charge.neverSaved))
  // Money was given back for these. So they are on a ticket, and have yet to be paid.
  const paidTwice = payments.filter(({ status }) => status === 'Paid Twice')
  const givenBack = addUnits(...paidTwice.map(({ clientTxnId }) => charges[clientTxnId]?.neverSaved ?? {}))

  /** A completed ticket with these may cost another sum than its lines. */
  const unclear = new Set<Kind>(
    countedCharges.flatMap((charge) => (hasUnits(charge.neverSaved) ? Object.keys(charge.units) : [])),
  )
  const kinds = new Set([...Object.keys(all), ...Object.keys(paid), ...deeds.map(({ kind }) => kind)])
  for (const kind of [...kinds].sort()) {
    const of = (units: Units) => units[kind] ?? 0
    const { least, most, disputed, leastVoided, mostVoided } = expectUnits(kind, deeds)
    if (disputed > 0) unclear.add(kind)
    const places = tickets.flatMap((ticket) => {
      const count = countUnits(ticket.lines)[kind]
      return count ? [`${count} on ${labelOf(ticket)} (${ticket.status})`] : []
    })
    const mostOnTickets = most + of(neverSaved) + of(givenBack)
    const expected = [...new Set([least, mostOnTickets])].join(' to ')
    const facts = `${expected} ordered and not taken off, ${of(paid)} paid, ${places.join(', ') || 'on no ticket'}`
    const report = (wrong: string, count: number) => {
      if (count > 0) wrongs.push(`${wrong}: ${count} ${kind}. It is ${facts}.`)
    }
    report('LOST', least - of(all))
    const surplus = of(all) - mostOnTickets
    const closedTwice = Math.min(surplus, of(voided), of(completed))
    report('VOIDED AND PAID', closedTwice)
    report('TOO MANY', surplus - Math.max(0, closedTwice))
    report('CLOSED UNPAID', of(completed) - of(paid))
    const unclosed = of(paid) - of(completed) - disputed - of(neverSaved)
    const stillOpen = Math.min(unclosed, of(open))
    report('PAID, STILL OPEN', stillOpen)
    report('PAID TOO OFTEN', unclosed - Math.max(0, stillOpen))
    report('VOIDED UNSEEN', of(voided) - mostVoided)
    report('VOID UNDONE', leastVoided - of(voided))
  }

  for (const ticket of tickets) {
    const { id, name, status, lines } = ticket
    const cost = total(lines)
    const isUnclear = status === 'completed' && lines.some((line) => unclear.has(kindOf(line)))
    if (status !== 'voided' && cost !== ticket.total && !isUnclear)
      wrongs.push(`WRONG TOTAL: ${labelOf(ticket)} (${status}) says ${ticket.total}, its lines cost ${cost}.`)
    if (status !== 'active') continue
    const names = expectTexts(id, wordings)
    // The backend names a ticket that goes on from a closed one. Nor is a name expected that may have died with its
    // register.
    const isNamed = wordings.some((one) => one.of === id && one.isSure)
    if (isNamed && !names.includes(name))
      wrongs.push(`NAME LOST: ${labelOf(ticket)} was named ${names.join(' or ')}.`)
    // The notes of what was given back were never saved.
    const isNoted = (kind: Kind) => !splitKinds.has(kind) && !givenBack[kind]
    for (const line of lines.filter((one) => numberOf(one.note) && isNoted(kindOf(one)))) {
      const isAlone =
        tickets.flatMap((one) => one.lines).filter((one) => kindOf(one) === kindOf(line)).length === 1
      // Taken off by one waiter, it may be ordered again by another who has only read an earlier note.
      const isTakenOff = deeds.some(({ kind, what }) => kind === kindOf(line) && what === 'taken off')
      const notes = isTakenOff
        ? wordings.filter(({ of }) => of === kindOf(line)).map(({ text }) => text)
        : expectTexts(kindOf(line), wordings)
      // Two notes that were written at the same time are both on it.
      if (isAlone && !line.note.split(', ').every((part) => notes.includes(part)))
        wrongs.push(
          `NOTE LOST: ${line.dish} "${line.note}" of ${labelOf(ticket)} was noted ${notes.join(' or ')}.`,
        )
    }
  }

  for (const { clientTxnId, amount, linesTotal, status, sold } of payments) {
    const charge = charges[clientTxnId]
    const what = `${amount} for ${listUnits(charge?.units ?? sold)}`
    if (!charge) wrongs.push(`UNKNOWN PAYMENT: ${what}.`)
    if (amount !== linesTotal) wrongs.push(`WRONG PAYMENT: ${what}, whose lines cost ${linesTotal}.`)
    // A second payment for a ticket is always given back, even if it was for another round.
    const isSurplus = countedCharges.some(
      (one) =>
        one.ticketId === charge?.ticketId || Object.keys(one.units).some((kind) => charge?.units[kind]),
    )
    if (status === 'Paid Twice' && !isSurplus)
      wrongs.push(`NOT PAID TWICE: ${what}. Nobody else has paid any of it.`)
  }
  for (const [clientTxnId, { by, units, isSure }] of Object.entries(charges)) {
    if (isSure && !payments.some((payment) => payment.clientTxnId === clientTxnId))
      wrongs.push(`PAYMENT LOST: ${by} has taken money for ${listUnits(units)}.`)
  }

  const sold = addUnits(...counted.map((payment) => payment.sold))
  for (const [place, gone] of Object.entries(books.goneFromStock)) {
    for (const [dish, count] of Object.entries(gone)) {
      if (count !== (sold[dish] ?? 0))
        wrongs.push(`WRONG STOCK: ${count} ${dish} are gone on ${place}, ${sold[dish] ?? 0} were sold.`)
    }
  }
  return wrongs
}

const describe = ({ name, total: sum, lines }: SeenTicket) => {
  const listed = lines.map(({ dish, note, quantity, isServed }) =>
    [quantity, dish, note, isServed && '(served)'].filter(Boolean).join(' '),
  )
  return `${name}, ${sum}: ${listed.sort().join(', ')}`
}

/** What a register shows as open, against what is. */
export function compareLists(waiter: string, shown: readonly SeenTicket[], tickets: readonly SeenTicket[]) {
  const open = tickets.filter(({ status }) => status === 'active')
  const missing = open.filter(({ id }) => !shown.some((one) => one.id === id))
  const differing = shown.flatMap((one) => {
    const other = open.find(({ id }) => id === one.id)
    if (!other) return [`shows ${describe(one)}, which is not open`]
    return describe(one) === describe(other) ? [] : [`shows ${describe(one)} in place of ${describe(other)}`]
  })
  return [...missing.map((one) => `lacks ${describe(one)}`), ...differing].map(
    (wrong) => `WRONG LIST: the register of ${waiter} ${wrong}.`,
  )
}
