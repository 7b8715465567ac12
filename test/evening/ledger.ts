import type { Line } from './orders'

// What must be true of units after all that the waiters have done. Units of one kind are alike: a dish, or a dish with
// the number that its note begins with. Only one party orders a kind, wherever its tickets are merged or split to.

export type Kind = string
export type Units = Record<Kind, number>

export const numberOf = (note: string): string | undefined => /^#\d+/.exec(note)?.[0]

export const kindOf = ({ dish, note }: Pick<Line, 'dish' | 'note'>): Kind =>
  [dish, numberOf(note)].filter(Boolean).join(' ')

export function addUnits(...all: Units[]): Units {
  const total: Units = {}
  for (const units of all)
    for (const [kind, count] of Object.entries(units)) total[kind] = (total[kind] ?? 0) + count
  return total
}

export const countUnits = (lines: readonly Pick<Line, 'dish' | 'note' | 'quantity'>[]): Units =>
  addUnits(...lines.map((line) => ({ [kindOf(line)]: line.quantity })))

export const listUnits = (units: Units): string =>
  Object.entries(units)
    .map(([kind, count]) => `${count} ${kind}`)
    .join(', ') || 'nothing'

/** From the step in which the register last read the ticket until the one in which the backend heard of the change. */
interface Span {
  by: string
  from: number
  until: number
  /** False when the waiter was never told: it may have been done. */
  isSure: boolean
}

export interface Deed extends Span {
  what: 'ordered' | 'taken off' | 'voided' | 'paid'
  /** Where the waiter saw it. By then it may have been on another. */
  ticketId: string
  kind: Kind
  count: number
}

/**
 * Whether neither waiter could know of the other's deed. Even a single register may not know: it can show a unit on two
 * tickets after another register has moved it, and it does not show a change whose answer was lost.
 */
const areRivals = (one: Deed, other: Deed): boolean =>
  one.from <= other.until &&
  other.from <= one.until &&
  (one.by !== other.by || one.ticketId !== other.ticketId || !one.isSure || !other.isSure)

const sum = (deeds: readonly Deed[]) => deeds.reduce((total, { count }) => total + count, 0)

export interface Expected {
  /** On all tickets together, whatever has become of those. */
  least: number
  most: number
  /** Taken off by one while another closed their ticket: they may be paid or voided, or gone. */
  disputed: number
  /** On voided tickets. */
  leastVoided: number
  mostVoided: number
}

export function expectUnits(kind: Kind, all: readonly Deed[]): Expected {
  const deeds = all.filter((deed) => deed.kind === kind)
  const ofWhat = (...whats: Deed['what'][]) => deeds.filter(({ what }) => whats.includes(what))
  const hasRival = (deed: Deed, others: readonly Deed[]) => others.some((other) => areRivals(deed, other))
  const isSure = (deed: Deed) => deed.isSure

  const [ordered, takenOff, voided] = [ofWhat('ordered'), ofWhat('taken off'), ofWhat('voided')]
  const disputed = takenOff.filter((deed) => hasRival(deed, ofWhat('paid', 'voided')))
  const certain = takenOff.filter((deed) => isSure(deed) && !disputed.includes(deed))
  const shared = certain.filter((deed) => hasRival(deed, takenOff))
  // What was taken off in two places at the same time may be the same units.
  const sharedIn = shared.map(({ by, ticketId }) =>
    sum(shared.filter((deed) => deed.by === by && deed.ticketId === ticketId)),
  )
  const gone = sum(certain) - sum(shared) + Math.max(0, ...sharedIn)

  // A ticket that somebody else has closed is not voided at all.
  const isOvertaken = (deed: Deed) =>
    hasRival(
      deed,
      all.filter(
        ({ what, ticketId }) => ticketId === deed.ticketId && (what === 'paid' || what === 'voided'),
      ),
    )
  const undisputed = voided.filter(
    (deed) => isSure(deed) && !isOvertaken(deed) && !hasRival(deed, ofWhat('paid', 'voided', 'taken off')),
  )
  return {
    least: Math.max(0, sum(ordered.filter(isSure)) - sum(takenOff)),
    most: sum(ordered) - gone,
    disputed: sum(disputed),
    leastVoided: sum(undisputed),
    mostVoided: sum(voided),
  }
}

/** The name of a ticket, or the note of a kind. */
export interface Wording extends Span {
  of: string
  text: string
}

/** The last word, or the last words when neither waiter could know of the other's. */
export function expectTexts(of: string, all: readonly Wording[]): string[] {
  const wordings = all.filter((wording) => wording.of === of)
  const isReplaced = (one: Wording, index: number) =>
    wordings.some(
      (later, place) => place > index && later.isSure && (later.by === one.by || later.from > one.until),
    )
  return wordings.filter((wording, index) => !isReplaced(wording, index)).map(({ text }) => text)
}
