import type { PaidOrderRow } from '@/services/domain/online-order-service/records'
import { readAll } from '@/services/domain/shared/backend-reads'
import { lineMergeKey } from '@/services/domain/ticket-service/line-keys'
import { isClosedStatus, isVoidedStatus, toTicketLine } from '@/services/domain/ticket-service/records'
import { backendNow } from '@/services/platform/backend-clock'
import { followChanges } from '@/services/platform/change-feed'
import { executeSelectQuery } from '@/services/platform/database/engine'
import { insertRows } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { createTaskQueue } from '@/services/platform/device/task-queue'
import { mayBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'
import type { TicketLine, TicketLineInput, TicketWithItems } from '@/types/ticket'
import { withoutNoise } from '@/utils/numbers'

import { type AlsoWrite, findOwn } from './own-rounds'

// A round is what one change of a ticket has ordered. The backend stores it with all that a slip needs, and tells the
// registers. The one that prints for the others follows that, and reads what it has missed.

type Tables = Database['public']['Tables']

/** The ticket's names when the round was ordered. */
export type RoundTicket = Pick<
  TicketWithItems,
  'id' | 'ticket_name' | 'ticket_code' | 'customer_name' | 'created_by_name' | 'created_at'
> & {
  /** Only for a web order that was taken by a register without a printer. */
  web_order: PaidOrderRow | null
}

/** The quantity is what the line has by now; 0 when it was taken off. */
type NotedLine = TicketLineInput & { id: string; before: TicketLineInput | null }

export interface NotedRound extends Omit<Tables['ticket_rounds']['Row'], 'ticket' | 'lines'> {
  ticket: Omit<RoundTicket, 'id'>
  lines: NotedLine[]
  /** The ticket's status by now. Missing on rounds from the feed. */
  saved_orders?: Pick<Tables['saved_orders']['Row'], 'status' | 'void_reason_code'> | null
}

/** A change of a dish that was ordered before. */
export interface DishChange {
  ticket: RoundTicket
  line: TicketLine
  /** True when `quantity` of it were taken off, false when its note or options have changed. */
  isLess: boolean
  quantity: number
}

export interface Round {
  ticket: RoundTicket
  /** With the quantity that was added. */
  lines: TicketLine[]
  /** All changed lines, with their full quantity. */
  whole: TicketLine[]
  isFirst: boolean
  changeId: string
  orderedAt: string
}

export interface RoundsPrinter {
  isWanted: (ticket: RoundTicket, startedAt: number) => boolean
  /** Calls `alsoWrite` in the transaction that stores the slips. */
  print: (round: Round, alsoWrite: AlsoWrite) => Promise<unknown>
  tell: (changes: DishChange[]) => void
}

/** Up to where this register has read a location's rounds. */
interface ReadingPosition {
  last_id: number
  /** Epoch milliseconds. */
  started_at: number
}

const findPosition = async (locationId: string): Promise<ReadingPosition | undefined> =>
  (
    await executeSelectQuery<ReadingPosition>('SELECT * FROM read_rounds WHERE location_id = ?', [locationId])
  )[0]

const selectRounds = (locationId: string) =>
  supabase
    .from('ticket_rounds')
    .select<string, NotedRound>('*, saved_orders(status, void_reason_code)')
    .eq('location_id', locationId)

async function start(locationId: string): Promise<ReadingPosition> {
  const latest = await selectRounds(locationId).order('id', { ascending: false }).limit(1).throwOnError()
  const position = { last_id: latest.data[0]?.id ?? 0, started_at: +backendNow() }
  await writeTransaction((tx) => insertRows(tx, 'read_rounds', [{ location_id: locationId, ...position }]))
  return position
}

/** The note and the options of a line. */
const wishOf = (line: TicketLineInput) => lineMergeKey(line).split('|').slice(2).join('|')

function readRound({ ticket_id, ticket: names, lines: noted, ...round }: NotedRound) {
  const ticket = { ...names, id: ticket_id }
  const read = noted.map(({ before, ...after }) => {
    const line = toTicketLine(after)
    const isOther = before !== null && line.quantity > 0 && wishOf(before) !== wishOf(after)
    return { line, isOther, more: withoutNoise(line.quantity - (before?.quantity ?? 0)) }
  })
  // A dish that was taken off and tapped anew is the same to the kitchen.
  for (const added of read) {
    for (const gone of read) {
      if (added.more <= 0 || gone.more >= 0 || lineMergeKey(added.line) !== lineMergeKey(gone.line)) continue
      const same = Math.min(added.more, -gone.more)
      added.more = withoutNoise(added.more - same)
      gone.more = withoutNoise(gone.more + same)
    }
  }
  const lines = read.flatMap(({ line, more }) => (more > 0 ? [{ ...line, quantity: more }] : []))
  const changes = read.flatMap(({ line, more, isOther }): DishChange[] => [
    ...(more < 0 ? [{ ticket, line, isLess: true, quantity: -more }] : []),
    ...(isOther ? [{ ticket, line, isLess: false, quantity: line.quantity }] : []),
  ])
  const whole = read.map(({ line }) => line)
  const { is_first: isFirst, change_id: changeId, created_at: orderedAt } = round
  return { changes, round: { ticket, lines, whole, isFirst, changeId, orderedAt } }
}

/** Food of a closed ticket that was ordered longer ago is not printed: guests have asked for it by then. */
const ASKED_FOR_MS = 1_800_000

/** Food of a merged ticket is still wanted: it is on the other one. */
function isStillWanted({ created_at, saved_orders: ticket }: NotedRound): boolean {
  if (!ticket || !isClosedStatus(ticket.status)) return true
  if (isVoidedStatus(ticket.status) && ticket.void_reason_code !== 'merged') return false
  return Date.parse(created_at) > +backendNow() - ASKED_FOR_MS
}

/** The rounds after `lastId`. Null when some are missing. */
function findNext(fromFeed: readonly NotedRound[], lastId: number): readonly NotedRound[] | null {
  const next = fromFeed.filter(({ id }) => id > lastId)
  // The feed leaves out what is too long for it.
  const isWhole = next.every(
    (round, index) => round.lines && round.previous_id === (next[index - 1]?.id ?? lastId),
  )
  return fromFeed.length > 0 && isWhole ? next : null
}

const inTurn = createTaskQueue()

/** Prints the rounds that were not printed yet. False when some are missing between. */
const printRounds = (
  locationId: string,
  { isWanted, print, tell }: RoundsPrinter,
  findRounds: (lastId: number) => readonly NotedRound[] | null,
): Promise<boolean> =>
  inTurn(async () => {
    const position = await findPosition(locationId)
    const rounds = position && findRounds(position.last_id)
    if (!rounds) return false
    const own = await findOwn(rounds.map(({ change_id }) => change_id))
    /** Dishes that were voided before anybody could print them. */
    const unprinted = new Set<string>()
    for (const noted of rounds) {
      const write: AlsoWrite = async (tx) => {
        await tx.run('UPDATE read_rounds SET last_id = max(last_id, ?) WHERE location_id = ?', [
          noted.id,
          locationId,
        ])
      }
      const { round, changes } = readRound(noted)
      const isNew = round.lines.length > 0 && !own.has(round.changeId)
      if (isNew && !isStillWanted(noted)) for (const line of round.lines) unprinted.add(line.id)
      else if (isNew && (!round.isFirst || isWanted(round.ticket, position.started_at)))
        // Wait until the slips are stored, not until they are printed: the printer may be off.
        await new Promise<void>((resolve) => {
          const writeAndGoOn: AlsoWrite = (tx) => write(tx).then(resolve)
          void print(round, writeAndGoOn).finally(resolve)
        })
      await writeTransaction(write)
      const printed = changes.filter(({ line }) => !unprinted.has(line.id))
      if (printed.length > 0) tell(printed)
    }
    return true
  })

/**
 * Prints what other registers have ordered at a location since the last printed round, also while the app was closed.
 * What was ordered before the first call is left alone. `tell` gets the changes of dishes that were ordered before.
 * The backend is asked only when some are missing in `fromFeed`.
 */
export async function printReceivedRounds(
  locationId: string,
  printer: RoundsPrinter,
  fromFeed: readonly NotedRound[] = [],
): Promise<void> {
  if (await printRounds(locationId, printer, (lastId) => findNext(fromFeed, lastId))) return
  if (!(await mayBeOnline())) return
  const { last_id } = await inTurn(async () => (await findPosition(locationId)) ?? start(locationId))
  // Not in the queue: over a slow line, one read begins before the last one is answered.
  const read = await readAll(() => selectRounds(locationId).gt('id', last_id).order('id'))
  await printRounds(locationId, printer, (lastId) => read.filter(({ id }) => id > lastId))
}

/** As `printReceivedRounds`. A failure is only logged: the next look comes. */
export const lookForRounds = (...look: Parameters<typeof printReceivedRounds>): Promise<void> =>
  printReceivedRounds(...look).catch((error) =>
    console.error('[ReceivedRounds] What others have ordered could not be printed:', error),
  )

/** Prints them as they are ordered. Returns the function that ends this. */
export const followReceivedRounds = (locationId: string, printer: RoundsPrinter): (() => void) =>
  followChanges({
    name: `received-rounds-${locationId}`,
    tables: [{ table: 'ticket_rounds', filter: `location_id=eq.${locationId}`, event: 'INSERT' }],
    collectMs: 0,
    // Rounds from the feed do not wait for a read that is under way.
    onBurst: ({ changes, mayHaveMissed }) => {
      const fromFeed = changes.map((change) => change.new as unknown as NotedRound)
      void lookForRounds(locationId, printer, mayHaveMissed ? [] : fromFeed)
    },
  })

const FIRST_WAIT_MS = 2000
/** Never stops: a read may have failed, or the feed may have ended unnoticed. */
const LONGEST_WAIT_MS = 30_000

/**
 * After an outage, the registers send their orders one by one and the feed comes back late. So this looks every few
 * seconds, then more and more rarely. Returns the function that ends this.
 */
export function keepLookingForRounds(locationId: string, printer: RoundsPrinter): () => void {
  let timer: ReturnType<typeof setTimeout>
  function look(waitMs: number) {
    void lookForRounds(locationId, printer)
    timer = setTimeout(() => look(Math.min(waitMs * 1.25, LONGEST_WAIT_MS)), waitMs)
  }
  look(FIRST_WAIT_MS)
  return () => clearTimeout(timer)
}

/** For a register that no longer prints for others. Switched on again, it starts with new orders. */
export const forgetReceivedRounds = (): Promise<void> =>
  inTurn(async () => void (await writeTransaction((tx) => tx.run('DELETE FROM read_rounds'))))
