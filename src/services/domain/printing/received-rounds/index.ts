import { fetchPaidSince, fetchTicketsById } from '@/services/domain/ticket-service/backend-reads'
import { lineMergeKey } from '@/services/domain/ticket-service/line-keys'
import { findLatestTickets } from '@/services/domain/ticket-service/lists'
import { toLineRows, toTicketLine } from '@/services/domain/ticket-service/records'
import { backendNow } from '@/services/platform/backend-clock'
import { executeSelectQuery } from '@/services/platform/database/engine'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { createTaskQueue } from '@/services/platform/device/task-queue'
import { mayBeOnline } from '@/services/platform/online'
import { resetAtSignOut } from '@/store/account-stores'
import { useLocalTicketPrintGuardStore } from '@/store/useLocalTicketPrintGuardStore'
import type { TicketSaveInput, TicketWithItems } from '@/types/ticket'
import { distinct } from '@/utils/distinct'

import {
  type DishChange,
  findEarlyChanges,
  findRounds,
  type KnownLine,
  type Round,
  toKnownLines,
} from './find-rounds'
import { forgetKnown, pruneKnown, readKnown, type Starts, writeClosed, writeKnown, writeStart } from './table'

export type { DishChange, Round } from './find-rounds'

export type AlsoWrite = (tx: SqliteConnection) => Promise<void>

/** Calls `alsoWrite` in the transaction that keeps the print; answers whether there was anything to keep. */
type Print = (round: Round, alsoWrite: AlsoWrite) => Promise<boolean>

interface Memory {
  starts: Starts
  lines: Map<string, KnownLine>
  /** When each paid ticket was last changed, as it was looked at. */
  paid: Map<string, string>
  /** What was printed here, until a look sees it. */
  own: Map<string, KnownLine>
}

const emptyMemory = (): Memory => ({
  starts: new Map(),
  lines: new Map(),
  paid: new Map(),
  own: new Map(),
})

let memory: Memory | null = null
resetAtSignOut(() => void (memory = null))

const logUnkept = (error: unknown) =>
  console.error('[ReceivedRounds] What was printed could not be written down:', error)

/** A ticket has a line of its own here: one without lines is known too. */
const ticketMark = (id: string): KnownLine => ({ id, ticketId: id, what: '', quantity: 0, isOpen: false })

const recordOf = (ticket: TicketWithItems) => [ticketMark(ticket.id), ...toKnownLines(ticket)]

async function recall(tickets: readonly TicketWithItems[], locationId: string): Promise<Memory> {
  if (memory) return memory
  const { starts, lines } = await readKnown()
  const recalled = { ...emptyMemory(), starts, lines: new Map(lines.map((line) => [line.id, line])) }
  memory = recalled
  const startedAt = starts.get(locationId)
  if (startedAt !== undefined) {
    const open = tickets.flatMap(recordOf).flatMap(({ id }) => recalled.lines.get(id) ?? [])
    await pruneKnown(locationId, startedAt, open).catch(logUnkept)
  }
  return recalled
}

/** Food that was paid longer ago has been asked for by now. */
const PAID_LATELY_MS = 1_800_000

/** Whoever charges here what was never sent prints it by hand. */
async function findPaidHere(payments: readonly (string | null)[]): Promise<Set<string | null>> {
  const rows = await executeSelectQuery<{ client_txn_id: string }>(
    'SELECT client_txn_id FROM payments WHERE client_txn_id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(payments)],
  )
  return new Set(rows.map(({ client_txn_id }) => client_txn_id))
}

/**
 * On no list of open tickets are those that were opened and paid between two looks, and what was added to one without a
 * network and paid at once, when the ticket had been closed meanwhile.
 */
async function findPaidUnseen(
  openTickets: readonly TicketWithItems[],
  locationId: string,
  { lines: known, paid: looked }: Memory,
): Promise<TicketWithItems[]> {
  if (!(await mayBeOnline())) return []
  // One that was paid since they were read is still among them. Those that have just left them are read anyway.
  const listed = new Set(openTickets.map(({ id }) => id))
  for (const { isOpen, ticketId } of known.values()) if (isOpen) listed.add(ticketId)
  const since = +backendNow() - PAID_LATELY_MS
  try {
    const paid = (await fetchPaidSince(since, locationId)).filter(({ id }) => !listed.has(id))
    const unseen = paid.filter(({ id, created_at }) => !known.has(id) && Date.parse(created_at) >= since)
    const changed = paid.filter(({ id, updated_at }) => known.has(id) && looked.get(id) !== updated_at)
    const paidHere = await findPaidHere(changed.map(({ paid_by }) => paid_by))
    const changedElsewhere = changed.filter(({ paid_by }) => !paidHere.has(paid_by))
    return await fetchTicketsById([...unseen, ...changedElsewhere].map(({ id }) => id))
  } catch (error) {
    console.warn('[ReceivedRounds] Tickets that were paid lately could not be read:', error)
    return []
  }
}

/** Those that were open when the tickets were last looked at. Null when they cannot be read now. */
async function findClosedSince(
  openTickets: readonly TicketWithItems[],
  locationId: string,
  known: Memory['lines'],
): Promise<TicketWithItems[] | null> {
  const open = new Set(openTickets.map(({ id }) => id))
  const gone = [...known.values()].filter(({ isOpen, ticketId }) => isOpen && !open.has(ticketId))
  if (gone.length === 0) return []
  try {
    const tickets = await findLatestTickets(distinct(gone.map(({ ticketId }) => ticketId)))
    // Those of another location are still open there.
    return tickets.filter(({ status, location_id }) => status !== 'active' && location_id === locationId)
  } catch (error) {
    console.warn('[ReceivedRounds] Tickets that are closed by now could not be read:', error)
    return null
  }
}

function takeEarlyChanges(
  openTickets: readonly TicketWithItems[],
  tickets: readonly TicketWithItems[],
  { lines, own }: Memory,
): DishChange[] {
  return openTickets.flatMap((ticket) =>
    ticket.items.flatMap((line) => {
      const printed = own.get(line.id)
      own.delete(line.id)
      return printed && !lines.has(line.id) ? findEarlyChanges(ticket, printed, line, tickets) : []
    }),
  )
}

/** Of a round, what other registers have added. */
function withoutOwn({ ticket, lines, isFirst }: Round): Round {
  const { takeOwnUnits } = useLocalTicketPrintGuardStore.getState()
  return { ticket, lines: takeOwnUnits(lines), isFirst }
}

/** What was ordered before its ticket moved here from another location was cooked there. */
const withoutMoved =
  (locationId: string) =>
  ({ lines, ...round }: Round): Round => ({
    ...round,
    lines: lines.filter(({ location_id: at }) => !round.isFirst || !at || at === locationId),
  })

/** Of each ticket the last one, while it lasts. */
const turns = new Map<string, Promise<void>>()

/**
 * What the kitchen has of a ticket is written down in its order. A round may first look for the name of its department:
 * written after the next one, it would bring that back after a restart.
 */
function inTurn(ticketId: string, task: (isWritten: () => void) => Promise<unknown>): Promise<void> {
  const start = () => new Promise<void>((end) => void task(end).finally(end))
  const turn = turns.get(ticketId)?.then(start) ?? start()
  turns.set(ticketId, turn)
  void turn.then(() => turns.get(ticketId) === turn && turns.delete(ticketId))
  return turn
}

/**
 * To be written with the slips of what was added here: a register that is killed before its next look would take that for
 * an arrival.
 */
export const writeOwnUnits =
  ({ id, locationId, items }: Pick<TicketSaveInput, 'id' | 'locationId' | 'items'>): AlsoWrite =>
  async (tx) => {
    if (!memory?.starts.has(locationId ?? '')) return
    const { lines: known, own: unseen } = memory
    const left = useLocalTicketPrintGuardStore.getState().localUnits[id] ?? {}
    const own = toLineRows(id, items, locationId).flatMap((row): KnownLine[] => {
      const added = left[row.id] ?? 0
      if (added <= 0) return []
      const line = toTicketLine(row)
      const quantity = (known.get(line.id)?.quantity ?? 0) + added
      return [{ id: line.id, ticketId: id, what: lineMergeKey(line), quantity, isOpen: true, line }]
    })
    for (const line of own) if (!known.has(line.id)) unseen.set(line.id, line)
    if (own.length > 0) await writeKnown(tx, [ticketMark(id), ...own])
  }

const passes = createTaskQueue()
/** By location. Over a slow line those before it would keep the kitchen waiting, and know no more. */
const latestPass = new Map<string, symbol>()

/**
 * Looks through the open tickets of a location, and those that were paid lately, and prints what other registers have
 * added since the last look, also when the app was closed meanwhile, nobody was signed in, or the register looked at
 * another location. What was there at the very first look is left alone. Tells what they have changed of a dish that was
 * ordered before.
 */
export const printReceivedRounds = (
  openTickets: readonly TicketWithItems[],
  locationId: string,
  isWanted: (ticket: TicketWithItems, startedAt: number) => boolean,
  print: Print,
  tell: (changes: DishChange[]) => void = () => undefined,
): Promise<void> => {
  const pass = Symbol()
  latestPass.set(locationId, pass)
  return passes(async () => {
    if (latestPass.get(locationId) !== pass) return
    const recalled = await recall(openTickets, locationId)
    const { starts, lines: known } = recalled
    const [closed, unseen] = await Promise.all([
      findClosedSince(openTickets, locationId, known),
      findPaidUnseen(openTickets, locationId, recalled),
    ])
    const tickets = [...openTickets, ...(closed ?? []), ...unseen]
    for (const { id, status, updated_at } of tickets)
      if (status === 'completed') recalled.paid.set(id, updated_at)
    const startedAt = starts.get(locationId)
    if (startedAt === undefined) {
      // Later held against the dates of tickets from other registers.
      const [now, lines] = [backendNow().getTime(), tickets.flatMap(recordOf)]
      starts.set(locationId, now)
      for (const line of known.values()) line.isOpen = false
      for (const line of lines) known.set(line.id, line)
      return writeStart(locationId, now, lines).catch(logUnkept)
    }
    const { rounds, changes } = findRounds(known, openTickets, [...(closed ?? []), ...unseen])
    changes.push(...takeEarlyChanges(openTickets, tickets, recalled))
    // Where closed tickets could not be read, food may have gone there: what is fewer is left for the next look.
    const isUnclear = ({ now }: DishChange) => !closed && !now
    const unclear = new Map(changes.filter(isUnclear).map(({ before }) => [before.id, before.quantity]))
    tell(changes.filter((change) => !isUnclear(change)))
    const printed = new Map(
      rounds
        .filter(({ ticket, isFirst }) => !isFirst || isWanted(ticket, startedAt))
        .map(withoutMoved(locationId))
        .map(withoutOwn)
        .filter(({ lines }) => lines.length > 0)
        .map((round) => [round.ticket.id, round]),
    )

    for (const ticket of tickets) {
      const record = recordOf(ticket).map((line) => ({
        ...line,
        quantity: unclear.get(line.id) ?? line.quantity,
      }))
      const changed = record.filter((line) => {
        const before = known.get(line.id)
        return (
          before?.quantity !== line.quantity ||
          before.what !== line.what ||
          before.ticketId !== line.ticketId ||
          before.isOpen !== line.isOpen
        )
      })
      for (const line of record) known.set(line.id, line)
      if (changed.length === 0) continue
      const round = printed.get(ticket.id)
      const write = (tx: SqliteConnection) => writeKnown(tx, changed)
      const turn = inTurn(ticket.id, async (isWritten) => {
        const writeInTurn: AlsoWrite = (tx) => write(tx).then(isWritten)
        const isKept = round && (await print(round, writeInTurn))
        if (!isKept) await writeTransaction(write).catch(logUnkept)
      })
      if (!round) await turn
    }
    const open = new Set(openTickets.flatMap(recordOf).map(({ id }) => id))
    const listed = new Set(openTickets.map(({ id }) => id))
    const gone = [...known.values()].filter(
      ({ id, ticketId, isOpen }) =>
        isOpen && !open.has(id) && !unclear.has(id) && (closed || listed.has(ticketId)),
    )
    for (const line of gone) line.isOpen = false
    if (gone.length > 0) await writeClosed(gone).catch(logUnkept)
  })
}

/** Switched off, it starts with what is open when it is switched on again. */
export const forgetReceivedRounds = (): Promise<void> =>
  passes(async () => {
    memory = emptyMemory()
    await forgetKnown().catch(logUnkept)
  })
