/*
 * Turns random draws into the presses of waiters at their registers. `choose` draws a move from
 * what is in the cart or on the screen, and prepares the cart through `ask`. The move's `order` is
 * then sent, and its `end` gets the answer, or null, and writes into the notebook what was done
 * and how sure that is. The station's `inCart` and `freshAt` hold the step at which the register
 * last read the tickets, from which the deeds are dated.
 */
import { randomUUID } from 'node:crypto'

import type { Answer } from '../answer-orders'
import { addUnits, countUnits, kindOf, listUnits, numberOf, type Units } from './ledger'
import type { Notebook } from './notebook'
import {
  cheese,
  type Line,
  type NewLine,
  type Order,
  plainDishOf,
  type Recalled,
  type SeenTicket,
} from './orders'
import type { Shop } from './shop'
import type { Station } from './station'

/** One press of a button. What comes before it, such as ringing up, happens undisturbed. */
export interface Move {
  text: string
  order: Order
  /** Null when the register died. Gives how it went, in words. */
  end: (answer: Answer | null) => Promise<string> | string
}

/** For orders without mishaps. */
export async function ask({ name, tell }: Station, order: Order): Promise<Answer> {
  // A refusal goes back to the caller, but no answer at all is an error here, since these orders
  // carry no mishap that could explain it.
  const answer = await tell(order)
  if (!answer) throw new Error(`The register of ${name} died without a reason: ${order.do}`)
  return answer
}

const describeEnd = (answer: Answer | null): string =>
  answer ? (answer.refusal ? `refused: ${answer.refusal}` : 'done') : 'died'

/** Line by line: one unit more on one and one less on another is a change, since the other may be gone by then. */
function compareUnits(before: readonly Line[], after: readonly Line[]) {
  const ids = new Set([...before, ...after].map(({ id }) => id))
  const changes = [...ids].map((id) => {
    // A line that is missing on one side counts as nothing there, so a new line is wholly added
    // and a vanished one wholly taken off.
    const [old, now] = [before, after].map((lines) => countUnits(lines.filter((line) => line.id === id)))
    return compareKinds(old!, now!)
  })
  return {
    added: addUnits(...changes.map(({ added }) => added)),
    takenOff: addUnits(...changes.map(({ takenOff }) => takenOff)),
  }
}

function compareKinds(old: Units, now: Units) {
  const [added, takenOff]: [Units, Units] = [{}, {}]
  for (const kind of new Set([...Object.keys(old), ...Object.keys(now)])) {
    // From 3 to 1 gives 2 taken off. An unchanged kind gets no entry, so an empty record means no
    // change.
    const change = (now[kind] ?? 0) - (old[kind] ?? 0)
    if (change > 0) added[kind] = change
    if (change < 0) takenOff[kind] = -change
  }
  return { added, takenOff }
}

export const sync: Move = {
  text: 'syncs',
  order: { do: 'sync' },
  end: (answer) => (answer?.isWaiting ? 'not everything has gone' : describeEnd(answer)),
}

/**
 * The number is part of the kind, so a line is still found when only the words after its number
 * differ. A new numbered line counts as noted too, because there is no earlier note to equal.
 */
const findNoted = (before: Line[], after: Line[]) =>
  after.filter(
    (line) => numberOf(line.note) && before.find((one) => kindOf(one) === kindOf(line))?.note !== line.note,
  )

interface Surroundings {
  shop: Shop
  notebook: Notebook
  /**
   * Gives a whole number from 0 up to, but not including, `limit`; `pick` uses it as an index.
   */
  roll: (limit: number) => number
}

/** What waiters do, drawn by chance. */
export function createMoves({ shop: { menu, memberId }, notebook, roll }: Surroundings) {
  const { labelOf, noteUnits, noteText, charges, splitKinds } = notebook
  const pick = <Entry>(list: readonly Entry[]): Entry => list[roll(list.length)]!
  let lastTable = 0
  let lastNumber = 0

  function drawLine(dish: string): NewLine {
    // Each noted line gets a number that no other has, which makes it a kind of its own. The words
    // behind the number can change later without changing the kind.
    const note = roll(3) === 0 ? '' : `#${++lastNumber} ${pick(['mild', 'hot', 'no salt', 'to go'])}`
    const option = roll(4) === 0 ? ` with ${cheese.name}` : ''
    return { dish: dish + option, note, quantity: 1 + roll(note ? 2 : 3) }
  }

  const drawRound = (dishes: readonly string[]) =>
    Array.from({ length: 1 + roll(2) }, () => drawLine(pick(dishes)))

  const ringUp = async (station: Station, lines: NewLine[]) =>
    (await ask(station, { do: 'ring up', lines })).result as Line[]

  // At the cart

  function save(station: Station, name: string, after: Line[]): Move {
    const { inCart } = station
    const before = inCart?.lines ?? []
    const { added, takenOff } = compareUnits(before, after)
    const noted = findNoted(before, after)
    // The changes to a recalled ticket rest on what was read at its recall; a new ticket rests on
    // nothing older than this step.
    const from = inCart?.asOf ?? notebook.step

    function noteChanges(isSure: boolean, ticketId = '') {
      const deed = { ticketId, isSure, from }
      noteUnits(station, added, { what: 'ordered', ...deed })
      noteUnits(station, takenOff, { what: 'taken off', ...deed })
      if (name !== inCart?.name) noteText(station, { of: ticketId, text: name, isSure, from })
      for (const line of noted) noteText(station, { of: kindOf(line), text: line.note, isSure, from })
    }

    async function saveRest(refusal: string): Promise<string> {
      // Only the added units are tried again, on a new ticket, with the dish and note of the first
      // line of their kind. `station.inCart` is null by now, so if this second save is refused as
      // well, it stops at the check below instead of trying forever.
      const lines = Object.entries(added).map(([kind, quantity]): NewLine => {
        const { dish, note } = after.find((line) => kindOf(line) === kind)!
        return { dish, note, quantity }
      })
      if (!inCart || lines.length === 0) return `refused: ${refusal}`
      const anew = save(station, name, await ringUp(station, lines))
      return `refused: ${refusal}. Instead ${anew.text} -> ${await anew.end(await ask(station, anew.order))}`
    }

    async function end(answer: Answer | null): Promise<string> {
      // The destructured `inCart` above still holds the old ticket, which `saveRest` and the texts
      // need after this.
      station.inCart = null
      if (answer && !answer.refusal) {
        const { ticketId } = answer.result as { ticketId: string }
        noteChanges(true, ticketId)
        return inCart ? 'saved' : `saved as ${labelOf({ id: ticketId, name })}`
      }
      if (answer) {
        // The refused lines must leave the cart before `saveRest` rings up the added ones, or both
        // would be saved.
        await ask(station, { do: 'clear' })
        return saveRest(answer.refusal!)
      }
      // The save may or may not have reached the backend before the register died, so its changes
      // are noted as unsure.
      noteChanges(false, inCart?.ticketId)
      return 'died'
    }

    const changes = [
      inCart && name !== inCart.name && `renames it "${name}"`,
      Object.keys(added).length > 0 && `adds ${listUnits(added)}`,
      Object.keys(takenOff).length > 0 && `takes off ${listUnits(takenOff)}`,
      noted.length > 0 && `notes ${noted.map(({ note }) => `"${note}"`).join(', ')}`,
    ].filter(Boolean)
    const text = inCart
      ? `saves ${labelOf({ id: inCart.ticketId, name: inCart.name })}: ${changes.join(', ') || 'the same units'}`
      : `opens ${name}: ${listUnits(added)}`
    return { text, order: { do: 'save', name }, end }
  }

  async function openTicket(station: Station): Promise<Move> {
    // Tables take the dishes of the menu in turn, Table 1 the first, so two tables open with the
    // same dish only after the whole menu has been through.
    const dish = menu[lastTable % menu.length]!.name
    return save(station, `Table ${++lastTable}`, await ringUp(station, drawRound([dish])))
  }

  const recall = (station: Station, ticket: SeenTicket, isDisturbed: boolean): Move => ({
    text: `takes ${labelOf(ticket)} into the cart`,
    order: { do: 'recall', ticketId: ticket.id },
    end(answer) {
      // Nothing came into the cart, so `inCart` stays as it was and the next move is drawn from
      // the list again.
      if (!answer?.result) return answer ? `refused: ${answer.told.join(' ')}` : 'died'
      const { name, lines } = answer.result as Recalled
      // Without an answer from the backend, it is this register's own copy.
      const isFresh = station.isOnline && !isDisturbed && !answer.isWaiting
      // A copy is only as recent as the last fresh look, and deeds that follow from it must be
      // dated back to then.
      const asOf = isFresh ? notebook.step : station.freshAt
      station.inCart = { ticketId: ticket.id, name, lines, asOf }
      return listUnits(countUnits(lines))
    },
  })

  /** One line more or less, or with another note; or none. */
  async function changeLine(station: Station, lines: Line[]): Promise<Line[]> {
    const { id: lineId, quantity, note } = pick(lines)
    const number = numberOf(note)
    // Five equally likely changes. Lowering a quantity of 1 gives 0, which removes the line, and a
    // line without a number gets no new note.
    const change = pick([
      { quantity: quantity + 1 },
      { quantity: quantity - 1 },
      { quantity: 0 },
      { note: number && `${number} ${pick(['cold', 'spicy'])}` },
      {},
    ])
    // An emptied cart can be neither saved nor charged.
    if (change.quantity === 0 && lines.length === 1) return lines
    return (await ask(station, { do: 'change', lineId, ...change })).result as Line[]
  }

  async function changeAndSave(station: Station): Promise<Move> {
    const { lines, name } = station.inCart!
    // New rounds repeat dishes that are already on the ticket, which keeps a kind with one party.
    // Even an empty round goes through `ringUp`, since its answer gives the lines for
    // `changeLine`.
    const round = roll(3) > 0 ? drawRound(lines.map(({ dish }) => plainDishOf(dish))) : []
    const changed = await changeLine(station, await ringUp(station, round))
    return save(station, roll(6) ? name : `Terrace ${1 + roll(9)}`, changed)
  }

  async function charge(station: Station): Promise<Move> {
    const { ticketId, name, lines, asOf } = station.inCart!
    // One charge in four has changes that were never saved as a ticket.
    const isChanged = roll(4) === 0
    const charged = isChanged
      ? await changeLine(station, await ringUp(station, [drawLine(plainDishOf(pick(lines).dish))]))
      : lines
    const units = countUnits(charged)
    const { added, takenOff } = compareUnits(lines, charged)
    const clientTxnId = randomUUID()
    const unsaved = isChanged ? ` (adds ${listUnits(added)}, takes off ${listUnits(takenOff)})` : ''
    return {
      text: `charges ${labelOf({ id: ticketId, name })}: ${listUnits(units)}${unsaved}`,
      order: { do: 'pay', clientTxnId },
      async end(answer) {
        station.inCart = null
        if (answer?.refusal) {
          await ask(station, { do: 'clear' })
          return `refused: ${answer.refusal}`
        }
        const isSure = answer !== null
        const deed = { ticketId, isSure, from: asOf }
        // Stored under the id that went out with the order, so that the charge can be matched to
        // its payment. A refused charge has returned above and leaves no trace.
        charges[clientTxnId] = { by: station.name, ticketId, units, neverSaved: added, isSure }
        noteUnits(station, units, { what: 'paid', ...deed })
        noteUnits(station, takenOff, { what: 'taken off', ...deed })
        // The ticket goes on with these notes if it had been paid already.
        for (const line of findNoted(lines, charged))
          noteText(station, { of: kindOf(line), text: line.note, isSure: false, from: asOf })
        return answer ? `${(answer.result as { amount: number }).amount} recorded` : 'died'
      },
    }
  }

  // At the list of tickets

  const merge = (target: SeenTicket, source: SeenTicket): Move => ({
    text: `merges ${labelOf(source)} into ${labelOf(target)}`,
    order: { do: 'merge', targetId: target.id, sourceId: source.id },
    end: describeEnd,
  })

  function split(station: Station, ticket: SeenTicket): Move {
    const line = pick(ticket.lines)
    const isWhole = ticket.lines.length > 1 && roll(2) === 0
    // Of 3 units, 1 or 2 move. A line of 1 moves whole, which `choose` allows only when the ticket
    // has other lines.
    const quantity = isWhole ? line.quantity : 1 + roll(Math.max(1, line.quantity - 1))
    const [newTicketId, newTicketName] = [randomUUID(), `${ticket.name} b`]
    const moves = [{ id: line.id, quantity }]
    // Marked before the answer is known, so a split whose answer never comes is covered too.
    splitKinds.add(kindOf(line))
    return {
      text: `splits ${listUnits(countUnits([{ ...line, quantity }]))} off ${labelOf(ticket)}`,
      order: { do: 'split', ticketId: ticket.id, newTicketId, newTicketName, moves },
      end(answer) {
        if (!answer || answer.refusal) return describeEnd(answer)
        noteText(station, { of: newTicketId, text: newTicketName, isSure: true, from: notebook.step })
        return `now on ${labelOf({ id: newTicketId, name: newTicketName })}`
      },
    }
  }

  function voidTicket(station: Station, ticket: SeenTicket): Move {
    const units = countUnits(ticket.lines)
    return {
      text: `voids ${labelOf(ticket)}: ${listUnits(units)}`,
      order: { do: 'void', ticketId: ticket.id },
      end(answer) {
        const isDone = answer !== null && !answer.refusal
        // A refused void changes nothing and is not noted; after a death it may have happened, so
        // it is noted as unsure.
        if (!answer || isDone)
          noteUnits(station, units, {
            what: 'voided',
            ticketId: ticket.id,
            isSure: isDone,
            from: station.freshAt,
          })
        return describeEnd(answer)
      },
    }
  }

  function serve(ticket: SeenTicket): Move {
    const line = pick(ticket.lines)
    const text = `ticks ${kindOf(line)} of ${labelOf(ticket)} off as served`
    return { text, order: { do: 'serve', lineId: line.id }, end: describeEnd }
  }

  const handOver = (ticket: SeenTicket): Move => ({
    text: `hands ${labelOf(ticket)} over`,
    order: { do: 'assign', ticketId: ticket.id, memberId },
    end: describeEnd,
  })

  const look = (station: Station, isDisturbed: boolean): Move => ({
    text: 'looks at the open tickets',
    order: { do: 'look' },
    end(answer) {
      if (!answer?.result) return describeEnd(answer)
      // Only a list that came from the backend makes the register's view fresh; an old copy must
      // not move the date forward.
      if (station.isOnline && !isDisturbed && !answer.isWaiting) station.freshAt = notebook.step
      return `sees ${(answer.result as SeenTicket[]).length}`
    },
  })

  async function choose(station: Station, isDisturbed: boolean): Promise<Move> {
    // A ticket in the cart has to be dealt with first: changed and saved two times in three,
    // otherwise charged.
    if (station.inCart) return roll(3) > 0 ? changeAndSave(station) : charge(station)
    // As its screen shows them, which may be old.
    const shown = (await ask(station, { do: 'glance' })).result as SeenTicket[] | null
    // Several moves pick a line, which an empty ticket does not have.
    const tickets = (shown ?? []).filter(({ lines }) => lines.length > 0)
    const ticket = tickets.length > 0 && pick(tickets)
    // With no ticket to pick, it is always a new table or a look. Below four tickets this happens
    // one time in three, later one in twelve, so the list fills up early and then grows slowly.
    if (!ticket || roll(tickets.length < 4 ? 3 : 12) === 0)
      return roll(3) ? openTicket(station) : look(station, isDisturbed)
    const others = tickets.filter((other) => other !== ticket)
    const chance = roll(100)
    // The limits add up: 9 in 100 look, 3 sync, 6 merge, and 54 are left for the recall. A move
    // that is impossible falls through to the next: a draw of 14 with a single ticket becomes a
    // split, or a void if that ticket has just one unit.
    if (chance < 9) return look(station, isDisturbed)
    if (chance < 12) return sync
    if (chance < 18 && others.length > 0) return merge(ticket, pick(others))
    if (chance < 32 && (ticket.lines.length > 1 || ticket.lines[0]!.quantity > 1))
      return split(station, ticket)
    if (chance < 38) return voidTicket(station, ticket)
    if (chance < 43) return serve(ticket)
    if (chance < 46) return handOver(ticket)
    return recall(station, ticket, isDisturbed)
  }

  return { choose, look }
}
