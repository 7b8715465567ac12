/*
 * Starts a till and two phones against one shop, has the phones save orders at a steady pace, and
 * watches what reaches the kitchen printer. Orders are matched to paper by their name: one map
 * holds when each was saved, another when it was printed. Each kind of line is measured twice,
 * once while it works and once after it was cut. The measurements share the registers and the
 * printed orders, so they run one after another.
 */
import './node-variants'
import '../test/register-settings'

import { pause } from '@/utils/time'

import { openRestaurant, startKitchenPrinter } from './small-restaurant'
import { startRegister } from './start-register'

// How long an order takes from "Save" to the kitchen's paper: waiters order at two phones, and a till prints for them.

const ORDER_EVERY_MS = 2000
/**
 * Counted from the moment the last order of a batch has been sent.
 */
const PATIENCE_MS = 180_000
const SLOW = { from: 1000, to: 4000 }
const GOOD = { from: 10, to: 30 }

const seconds = (ms: number) => `${(ms / 1000).toFixed(1)} s`

async function main() {
  const { log } = console
  for (const method of ['log', 'warn'] as const) console[method] = () => undefined
  // The timers of the tests' helpers do not keep a program alive.
  setInterval(() => undefined, 1000)

  const { signIn, dish } = await openRestaurant()
  const kitchen = await startKitchenPrinter()
  const [till, ...phones] = [startRegister(), startRegister(), startRegister()] as const
  const registers = [till, ...phones]
  // Only the till is given the printer, so the phones' orders have to travel to it before they are
  // printed.
  await till.ask({ do: 'open', ...signIn, printer: kitchen.record })
  await Promise.all(phones.map((phone) => phone.ask({ do: 'open', ...signIn })))
  await pause(5000)

  const printedAt = new Map<string, number>()
  // Jobs are remembered by their place in the list and not by their text, so a second print of the
  // same order still counts as a new job and is reported.
  const seen = new Set<number>()
  setInterval(() => {
    kitchen.jobs.forEach((job, index) => {
      if (seen.has(index)) return
      seen.add(index)
      const name = /Order \d+\./.exec(job)?.[0] ?? job
      if (printedAt.has(name)) log(`PRINTED TWICE: ${name}`)
      printedAt.set(name, Date.now())
    })
  }, 10)

  // Counts on through all measurements, so that no name comes back and meets the print time of an
  // earlier order.
  let orders = 0
  /** Gives the times of the orders by their names. */
  async function order(count: number) {
    const savedAt = new Map<string, number>()
    for (let left = count; left > 0; left--) {
      const name = `Order ${++orders}.`
      savedAt.set(name, Date.now())
      // Not awaited: on a slow line the next order still follows after two seconds. Order 1 goes
      // to the second phone, order 2 to the first, and so on in turn.
      void phones[orders % 2]!.ask({ do: 'save', name, dish })
      await pause(ORDER_EVERY_MS)
    }
    return savedAt
  }

  async function tellTimes(name: string, startedAt: Map<string, number>, aim: string) {
    const names = [...startedAt.keys()]
    const giveUpAt = Date.now() + PATIENCE_MS
    while (names.some((one) => !printedAt.has(one)) && Date.now() < giveUpAt) await pause(50)
    // An order that was not printed in time counts as Infinity, sorts last and shows up as the
    // worst.
    const times = names.map((one) => (printedAt.get(one) ?? Infinity) - startedAt.get(one)!)
    times.sort((a, b) => a - b)
    const median = seconds(times[Math.floor(times.length / 2)]!)
    log(`${name}: median ${median}, worst ${seconds(times.at(-1)!)} (aim: ${aim})`)
  }

  // Each register gets a seed of its own, 1 to 3. Laying a line also sets the register's traffic
  // counters to zero, so a count covers only what came after.
  const layLines = (line: typeof SLOW) =>
    Promise.all(registers.map((register, index) => register.ask({ do: 'lay line', line, seed: index + 1 })))
  const cutLines = (isDown: boolean) =>
    Promise.all(registers.map((register) => register.ask({ do: 'cut line', isDown })))
  const count = () => Promise.all(registers.map((register) => register.count()))

  async function measure(name: string, line: typeof SLOW, orderCount: number, aim: string) {
    await layLines(line)
    await tellTimes(`From "Save" to the kitchen's paper, ${name}`, await order(orderCount), aim)
    const traffic = await count()
    const cutOff = traffic.flatMap((one) => one.cutOff)
    const all = traffic.reduce((sum, { requests }) => sum + requests, 0)
    log(`Cut off by their time limit, ${name}: ${cutOff.length} of ${all} requests (aim: none)`, ...cutOff)
  }

  async function measureOutage(name: string, line: typeof SLOW) {
    await layLines(line)
    await cutLines(true)
    // Thirty orders, one every two seconds, make up the minute of the outage.
    const names = [...(await order(30)).keys()]
    await cutLines(false)
    const backAt = Date.now()
    // The wait is counted from the return of the line, not from each order's saving.
    const sinceThen = new Map(names.map((one) => [one, backAt]))
    await tellTimes(
      `After an outage of a minute, until all of it is printed, ${name}`,
      sinceThen,
      'within 10 s',
    )
    // A register that last came online before the line returned would give a negative time, and
    // shows 0.0 s instead.
    const online = (await count()).map(({ onlineAt }) => seconds(Math.max(0, onlineAt - backAt)))
    log(`"No internet connection" stays after it, ${name}: ${online.join(', ')} (aim: a few seconds)`)
  }

  await measure('good line', GOOD, 15, 'under 1 s')
  await measureOutage('good line', GOOD)
  await measure('1 to 4 s each way', SLOW, 45, 'median under 10 s, worst under 20 s')
  await measureOutage('1 to 4 s each way', SLOW)
  // The intervals above would otherwise keep the program running.
  process.exit(0)
}

void main()
