/*
 * Plays one random evening of a shop from a seed and returns its story and what went wrong. Two or
 * three registers, each a process with files of its own, get their orders step by step until the
 * notebook has counted 70. Then the registers sync, and what they show is compared with the
 * backend's books. The notebook is shared by the whole evening, and the choices made here come
 * from one dice, so one throw more or less shifts those that follow.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { createDice } from '../dice'
import type { Mishaps } from '../mishaps'
import type { Run } from '../random-runs'
import { goneUnits } from '../stocked-menu'
import { audit, compareLists } from './audit'
import { countUnits, listUnits } from './ledger'
import { ask, createMoves, type Move, sync } from './moves'
import { createNotebook } from './notebook'
import type { Order, SeenTicket } from './orders'
import { openShop, readBooks } from './shop'
import { createStation, type Station } from './station'

const stepCount = 70

/**
 * Compared by identity in prepare, so an evening step without mishaps must hand on this very
 * object and not an equal one.
 */
const noMishaps = { mishaps: { requests: [] } as Mishaps, words: '' }

/**
 * Two or three waiters, each at a register of their own. On a calm evening nothing goes wrong, and each looks first and
 * finishes a ticket before others touch it.
 */
export async function playEvening(seed: number, { isCalm = false } = {}): Promise<Run> {
  // The first throws of neighbouring seeds are nearly the same.
  const roll = createDice(Math.imul(seed, 0x9e3779b1))
  // Costs one throw, even for a list of one. The list must not be empty.
  const pick = <Entry>(list: readonly Entry[]): Entry => list[roll(list.length)]!
  const files = mkdtempSync(join(tmpdir(), 'evening-'))
  const shop = await openShop()
  const { owner, locationId, menu } = shop
  const { email, password } = owner
  const opening: Order = { do: 'open', email, password, locationId, menu }
  // A throw of 0 leaves Ann and Ben, a throw of 1 adds Cid. The directories lie below one parent,
  // so a single removal at the end clears them. The opening order is kept by the station, which
  // gives it again to each restarted process.
  const stations = ['Ann', 'Ben', 'Cid']
    .slice(0, 2 + roll(2))
    .map((name) => createStation(name, mkdtempSync(join(files, name)), opening))
  const notebook = createNotebook()
  const { story, tell, labelOf } = notebook
  const { choose, look } = createMoves({ shop, notebook, roll })
  /** On some evenings a register that loses the network is offline for long. */
  const patience = pick([6, 40])

  function drawMishaps({ isOnline }: Station): typeof noMishaps {
    const chance = roll(100)
    // Tested before the network, because writes to the file can kill an offline register too. With
    // 0 left it dies at its first statement, with 3 at the fourth, which is then not carried out.
    if (chance < 4) return { mishaps: { requests: [], statementsLeft: roll(25) }, words: ', may die' }
    if (!isOnline || chance >= 24) return noMishaps
    // Up to three requests get through first. Two "answered" and then "lost" means that the third
    // request to the backend's tables is lost. Of 100 throws online, 4 to 11 lose a request, 12 to
    // 19 lose an answer, 20 to 23 are fatal, and from 24 on nothing happens.
    const before = Array.from({ length: roll(4) }, () => 'answered' as const)
    if (chance < 12) return { mishaps: { requests: [...before, 'lost'] }, words: ', may lose a request' }
    if (chance < 20)
      return { mishaps: { requests: [...before, 'unanswered'] }, words: ', may lose an answer' }
    return { mishaps: { requests: [...before, 'fatal'] }, words: ', may die' }
  }

  interface Press {
    station: Station
    move: Move
    ahead: typeof noMishaps
  }

  /** Several are pressed at once, and told of in their order, whoever ends first. */
  async function press(...presses: Press[]) {
    // The orders are all given before the first answer is awaited; that makes them simultaneous.
    const answering = presses.map(({ station, move, ahead }) => station.tell(move.order, ahead.mishaps))
    const answers = await Promise.all(answering)
    for (const [index, { station, move, ahead }] of presses.entries()) {
      const answer = answers[index]!
      const outcome = await move.end(answer)
      // The answer is null when the register died. A register that still has something to send
      // does not count as having heard.
      if (answer && !answer.isWaiting) notebook.noteHeard(station)
      const who = `${station.name}${station.isOnline ? '' : ' (offline)'}${ahead.words}`
      const together = presses.length > 1 ? ', at once' : ''
      const told = answer?.result && answer.told.length > 0 ? ` and reads "${answer.told.join(' ')}"` : ''
      const waits = answer?.isWaiting ? ' (waits)' : ''
      tell(`${who}${together}: ${move.text} -> ${outcome}${told}${waits}`)
    }
  }

  async function prepare(station: Station): Promise<Press> {
    // The station has begun the restart by itself when the process ended. Here it is only told,
    // once for each time the flag is found set.
    if (station.hasDied) tell(`${station.name} starts the register again`)
    station.hasDied = false
    if (isCalm) await look(station, false).end(await ask(station, { do: 'look' }))
    const ahead = isCalm ? noMishaps : drawMishaps(station)
    // The second argument says whether a mishap is ahead. It is settled before the move is chosen,
    // so the choice can depend on it.
    return { station, move: await choose(station, ahead !== noMishaps), ahead }
  }

  async function changeNetwork(station: Station) {
    // Turned before the order goes out, because a register that restarts reads its connection from
    // this flag.
    station.isOnline = !station.isOnline
    await ask(station, { do: 'connect', isOnline: station.isOnline })
    tell(`${station.name} ${station.isOnline ? 'has a network again' : 'loses the network'}`)
    // The app syncs then, unless it is closed or the network goes again at once.
    if (station.isOnline && roll(4) > 0) await press({ station, move: sync, ahead: noMishaps })
  }

  async function takeStep() {
    notebook.step++
    // On a calm evening a station with a ticket in its cart goes on with it, and only when there
    // is none is a station thrown for.
    if (isCalm) return press(await prepare(stations.find(({ inCart }) => inCart) ?? pick(stations)))
    const weather = pick(stations)
    // An online register that is picked loses the network once in 16 throws. An offline one gets
    // it back once in 6 or once in 40, as the evening's patience has it.
    if (roll(weather.isOnline ? 16 : patience) === 0) await changeNetwork(weather)
    const first = await prepare(pick(stations))
    const others = stations.filter((station) => station !== first.station)
    // A throw of 0, one in six, lets a second station press at the same moment. Its move is
    // prepared before either is pressed, and it is never the first station again.
    await (roll(6) ? press(first) : press(first, await prepare(pick(others))))
  }

  /** Nobody sells before the goods are there. On a busy machine, a first sync may end without them. */
  async function loadCatalog(station: Station): Promise<void> {
    await ask(station, { do: 'sync' })
    const stocks = (await ask(station, { do: 'stock' })).result as unknown[]
    if (stocks.length === 0) await loadCatalog(station)
  }

  /** Everybody syncs until nothing waits. */
  async function closeUp(): Promise<string[]> {
    notebook.step++
    for (const station of stations) if (!station.isOnline) await changeNetwork(station)
    // Starts as the full list only to let the first round begin. Each round puts a new array here;
    // emptying this one in place would empty the stations too.
    let waiting = stations
    for (let round = 0; round < 6 && waiting.length > 0; round++) {
      waiting = []
      // Each round asks all stations, not just those that waited. If Ben waits in the first round
      // and nobody in the second, the loop ends there and nothing is reported.
      for (const station of stations)
        if ((await ask(station, { do: 'sync' })).isWaiting) waiting.push(station)
    }
    return waiting.map(({ name }) => `STILL WAITING: the register of ${name} cannot send everything.`)
  }

  async function check(): Promise<string[]> {
    const books = await readBooks(shop)
    const wrongs: string[] = []
    for (const station of stations) {
      // Once more: what another has sent last changes the stock here.
      for (const order of ['sync', 'look'] as const) await ask(station, { do: order })
      // Read from the register's file alone, after the sync and the look have brought it up to
      // date.
      const shown = (await ask(station, { do: 'glance' })).result as SeenTicket[]
      wrongs.push(...compareLists(station.name, shown, books.tickets))
      const stocks = (await ask(station, { do: 'stock' })).result as { id: string; stock: number }[]
      books.goneFromStock[station.name] = goneUnits(menu, stocks)
    }
    story.push('In the end:')
    for (const ticket of books.tickets) {
      const { status, total, lines } = ticket
      story.push(`    ${labelOf(ticket)}, ${status}, ${total}: ${listUnits(countUnits(lines))}`)
    }
    for (const { clientTxnId, amount, status } of books.payments)
      story.push(`    paid ${amount} (${status}): ${listUnits(notebook.charges[clientTxnId]?.units ?? {})}`)
    return [...wrongs, ...audit(books, notebook)]
  }

  try {
    await Promise.all(stations.map(loadCatalog))
    while (notebook.step < stepCount) await takeStep()
    const stillWaiting = await closeUp()
    // The lines that check adds at the end are in the returned story as well, for it is the same
    // array.
    return { seed, story, wrongs: [...stillWaiting, ...(await check())] }
  } finally {
    // Also reached when a step throws. Ending a station marks it as over first, so the exit of its
    // process does not start another.
    for (const station of stations) station.end()
    rmSync(files, { recursive: true, force: true })
  }
}
