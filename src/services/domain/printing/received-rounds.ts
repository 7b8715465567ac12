import { fetchTicketsById } from '@/services/domain/ticket-service/backend-reads'
import { lineMergeKey } from '@/services/domain/ticket-service/line-keys'
import { isVoidedStatus, toTicketLine } from '@/services/domain/ticket-service/records'
import { readAll } from '@/services/domain/shared/backend-reads'
import { backendNow } from '@/services/platform/backend-clock'
import { executeSelectQuery } from '@/services/platform/database/engine'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { SqliteConnection } from '@/services/platform/device/sqlite-driver'
import { createTaskQueue } from '@/services/platform/device/task-queue'
import { mayBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type { TicketLine, TicketLineInput, TicketWithItems } from '@/types/ticket'
import { withoutNoise } from '@/utils/numbers'

// The backend notes what each change of a ticket has ordered. This register reads on from where it was.

/** Of a dish that was asked for before. */
export interface DishChange {
  ticket: TicketWithItems
  line: TicketLine
  /** Taken off, or so many of it. Otherwise it has another note or other options. */
  isLess: boolean
  quantity: number
}

export interface Round {
  ticket: TicketWithItems
  /** With the quantity that was added. */
  lines: TicketLine[]
  isFirst: boolean
}

export type AlsoWrite = (tx: SqliteConnection) => Promise<void>

/** Calls `alsoWrite` in the transaction that keeps the print. */
type Print = (round: Round, alsoWrite: AlsoWrite) => Promise<unknown>

/** What this register prints itself, until that is written down: the backend's feed may be quicker than its answer. */
const underWay = new Set<string>()

export const noteOwnRound = (changeId: string) => void underWay.add(changeId)

/** To be written with its slips: if the register is killed before, they are printed as those of an arrival. */
export const writeOwnRound =
  (changeId: string): AlsoWrite =>
  async (tx) => {
    await tx.run('INSERT OR IGNORE INTO own_rounds (change_id) VALUES (?)', [changeId])
  }

/** Whoever charges here what was never sent prints it by hand. */
async function findOwn(changeIds: readonly string[]): Promise<Set<string>> {
  const ids = JSON.stringify(changeIds)
  const rows = await executeSelectQuery<{ id: string }>(
    `SELECT change_id AS id FROM own_rounds WHERE change_id IN (SELECT value FROM json_each(?))
     UNION SELECT client_txn_id FROM payments WHERE client_txn_id IN (SELECT value FROM json_each(?))`,
    [ids, ids],
  )
  return new Set([...underWay, ...rows.map(({ id }) => id)])
}

interface Place {
  last_id: number
  /** Epoch milliseconds. */
  started_at: number
}

const findPlace = async (locationId: string): Promise<Place | undefined> =>
  (await executeSelectQuery<Place>('SELECT * FROM read_rounds WHERE location_id = ?', [locationId]))[0]

const selectRounds = (locationId: string) =>
  supabase.from('ticket_rounds').select('*').eq('location_id', locationId)

async function start(locationId: string): Promise<void> {
  const { data } = await selectRounds(locationId).order('id', { ascending: false }).limit(1).throwOnError()
  await writeTransaction((tx) =>
    tx.run('INSERT INTO read_rounds (location_id, last_id, started_at) VALUES (?, ?, ?)', [
      ...[locationId, data[0]?.id ?? 0, +backendNow()],
    ]),
  )
}

type NotedLine = TicketLineInput & { id: string; before: TicketLineInput | null }

/** What is asked for beside the dish. */
const wishOf = (line: TicketLineInput) => lineMergeKey(line).split('|').slice(2).join('|')

function readLines(ticket: TicketWithItems, noted: readonly NotedLine[]) {
  const lines: TicketLine[] = []
  const changes: DishChange[] = []
  for (const { before, ...given } of noted) {
    const line = toTicketLine(given)
    const more = withoutNoise(line.quantity - (before?.quantity ?? 0))
    if (more > 0) lines.push({ ...line, quantity: more })
    if (more < 0) changes.push({ ticket, line, isLess: true, quantity: -more })
    if (before && line.quantity > 0 && wishOf(before) !== wishOf(given))
      changes.push({ ticket, line, isLess: false, quantity: line.quantity })
  }
  return { lines, changes }
}

type FetchedTicket = TicketWithItems & { merged_into?: string | null }

/** By id. In place of a ticket that was merged since, the one that has its lines. */
async function findTickets(ids: readonly string[]): Promise<Map<string, TicketWithItems>> {
  const tickets: FetchedTicket[] = await fetchTicketsById(ids)
  const merged = tickets.flatMap(({ merged_into }) => merged_into ?? [])
  const targets = merged.length > 0 ? await findTickets(merged) : new Map<string, TicketWithItems>()
  return new Map(tickets.map((ticket) => [ticket.id, targets.get(ticket.merged_into ?? '') ?? ticket]))
}

/** Food that was paid longer ago has been asked for by now. */
const PAID_LATELY_MS = 1_800_000

const isStillWanted = ({ status, completed_at }: TicketWithItems) =>
  !isVoidedStatus(status) &&
  !(status === 'completed' && Date.parse(completed_at ?? '') < +backendNow() - PAID_LATELY_MS)

const passes = createTaskQueue()
/** By location. Over a slow line those before it would keep the kitchen waiting, and know no more. */
const latestPass = new Map<string, symbol>()

/**
 * Prints what other registers have ordered at a location since the last look, also when the app was closed meanwhile,
 * nobody was signed in, or the register looked at another location. What came before the first look is left alone. Tells
 * what was changed of a dish that was ordered before.
 */
export const printReceivedRounds = (
  locationId: string,
  isWanted: (ticket: TicketWithItems, startedAt: number) => boolean,
  print: Print,
  tell: (changes: DishChange[]) => void = () => undefined,
): Promise<void> => {
  const pass = Symbol()
  latestPass.set(locationId, pass)
  return passes(async () => {
    if (latestPass.get(locationId) !== pass || !(await mayBeOnline())) return
    const place = await findPlace(locationId)
    if (!place) return start(locationId)
    const rounds = await readAll(() => selectRounds(locationId).gt('id', place.last_id).order('id'))
    if (rounds.length === 0) return
    const own = await findOwn(rounds.map(({ change_id }) => change_id))
    const tickets = await findTickets([...new Set(rounds.map(({ ticket_id }) => ticket_id))])
    /** Dishes that were voided before anybody could print them. */
    const unprinted = new Set<string>()
    for (const { id, change_id, ticket_id, is_first: isFirst, lines: noted } of rounds) {
      const write: AlsoWrite = async (tx) => {
        await tx.run('UPDATE read_rounds SET last_id = max(last_id, ?) WHERE location_id = ?', [
          id,
          locationId,
        ])
      }
      const ticket = tickets.get(ticket_id)
      const { lines, changes } = ticket
        ? readLines(ticket, noted as unknown as NotedLine[])
        : { lines: [], changes: [] }
      const isNew = ticket !== undefined && lines.length > 0 && !own.has(change_id)
      if (isNew && !isStillWanted(ticket)) for (const line of lines) unprinted.add(line.id)
      else if (isNew && (!isFirst || isWanted(ticket, place.started_at)))
        // No longer than until its slips are kept: a printer may be off.
        await new Promise<void>((resolve) => {
          const writeAndGoOn: AlsoWrite = (tx) => write(tx).then(resolve)
          void print({ ticket, lines, isFirst }, writeAndGoOn).finally(resolve)
        })
      await writeTransaction(write)
      const known = changes.filter(({ line }) => !unprinted.has(line.id))
      if (known.length > 0) tell(known)
    }
  })
}

/** Switched off, it starts with what comes after it is switched on again. */
export const forgetReceivedRounds = (): Promise<void> =>
  passes(async () => void (await writeTransaction((tx) => tx.run('DELETE FROM read_rounds'))))
