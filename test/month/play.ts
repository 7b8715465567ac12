/*
 * Plays a random month from a seed and checks two registers against a ledger kept alongside. The
 * till sells, and its sales are booked in sales, or in unsent while the network is off; the office
 * opens reports, which auditReport compares with the booked sales of the period. Differences
 * gather in wrongs, what happened in story. During the month now, member and isOnline mirror what
 * the till was last told, so they must change together with an order to it. An added or moved roll
 * changes the rest of a seed's month.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { createDice } from '../dice'
import { payOnline, placeOnlineOrder } from '../online-orders'
import type { Run } from '../random-runs'
import { startRegisterProcess } from '../register-process'
import type { Answer, ByHand } from '../till/orders'
import { startPhones } from '../till/phones'
import { until } from '../until'
import { auditReport } from './audit'
import { billOf, type Sale, type SoldLine } from './ledger'
import type { Member, Order, Period, SeenReport, WallTime } from './orders'
import { openShop } from './shop'

/** Where the clocks change, the month and the day. Some change at midnight, some by half an hour. */
const places = [
  { zone: 'Europe/Berlin', month: '2025-03', change: 30 },
  { zone: 'Europe/Berlin', month: '2025-10', change: 26 },
  { zone: 'America/New_York', month: '2025-11', change: 2 },
  { zone: 'Africa/Cairo', month: '2025-04', change: 25 },
  { zone: 'Africa/Cairo', month: '2025-10', change: 30 },
  { zone: 'America/Santiago', month: '2025-09', change: 7 },
  { zone: 'Australia/Lord_Howe', month: '2025-04', change: 6 },
]

const pad = (number: number) => String(number).padStart(2, '0')
const money = (cents: number) => (cents / 100).toFixed(2)

/** A till sells on some days of a month, with and without a network, and the owner looks at the report elsewhere. */
export async function playMonth(seed: number): Promise<Run> {
  // The first throws of neighbouring seeds are nearly the same.
  const roll = createDice(Math.imul(seed, 0x9e3779b1))
  const pick = <Entry>(list: readonly Entry[]): Entry => list[roll(list.length)]!
  const { zone, month, change } = pick(places)
  const dateOf = (day: number) => `${month}-${pad(day)}`
  // Day 0 of the following month is the last of this one: for "2025-10", 10 means November to
  // Date.UTC, and its day 0 is October 31.
  const lastDay = new Date(Date.UTC(Number(month.slice(0, 4)), Number(month.slice(5)), 0)).getUTCDate()

  const files = mkdtempSync(join(tmpdir(), 'month-'))
  const phones = await startPhones()
  const shop = await openShop(phones, roll(3) > 0)
  const { owner, locationId, wares, customers, staff } = shop
  // Each register is a process with a directory of its own, and TZ puts it in the zone whose
  // clocks change.
  const start = (name: string) =>
    startRegisterProcess('test/month/register.ts', mkdtempSync(join(files, name)), { TZ: zone })
  const [till, office] = [start('till'), start('office')]

  const story: string[] = []
  const wrongs: string[] = []
  // What the office can be expected to know. Sales made offline join it in send.
  const sales: Sale[] = []
  /** On the till alone. */
  let unsent: Sale[] = []
  let isOnline = true
  let now: WallTime = { date: dateOf(1), hour: 8, minute: 0 }
  let member: Member | null = null

  async function tell(register: typeof till, order: Order): Promise<Answer> {
    // No answer means the process is gone, and a refusal is an error too: the month ends there,
    // since the ledger would no longer match the till.
    const answer = (await register.ask(order)) as { result: Answer } | null
    if (!answer) throw new Error(`The register has died: ${order.do}`)
    const { refusal, told } = answer.result
    for (const alert of told) story.push(`        reads "${alert}"`)
    if (refusal) throw new Error(`${order.do}: ${refusal}`)
    return answer.result
  }
  const note = (text: string) => story.push(`    ${pad(now.hour)}:${pad(now.minute)} ${text}`)

  async function moveTo(day: number, hour: number, minute: number) {
    now = { date: dateOf(day), hour, minute }
    await tell(till, { do: 'set the clock', at: now })
  }

  async function changeNetwork() {
    isOnline = !isOnline
    await tell(till, { do: 'connect', isOnline })
    note(isOnline ? 'The network is back' : 'The network is gone')
    if (isOnline) await send()
  }

  async function send() {
    // Syncs up to four times while the till says something is waiting. The sales then count as
    // sent in any case, so one that is still stuck shows up as a difference in the next report
    // that covers it.
    for (let round = 0; round < 4 && (await tell(till, { do: 'sync' })).isWaiting; round++);
    sales.push(...unsent)
    unsent = []
  }

  // Sales

  function drawLines(): SoldLine[] {
    // Takes neighbouring wares from a random start, going round at the end of the list, so the
    // lines differ as long as there are at least three wares.
    const first = roll(wares.length)
    return Array.from({ length: 1 + roll(3) }, (_, index) => ({
      dish: wares[(first + index) % wares.length]!,
      quantity: 1 + roll(4),
      discount: roll(3) ? 0 : 1 + roll(4000),
    }))
  }

  /** A phone pays whole units only. */
  async function askPhone({ split }: Answer): Promise<Sale['parts'][number]> {
    const gateway = roll(2) ? 'snippe' : 'kenya'
    const phone = `${gateway === 'snippe' ? '255' : '254'}712345${pad(roll(100))}0`
    // Counted before asking, so that the new request is the one at this index.
    const count = phones.asked.length
    await tell(till, { do: 'ask phone', gateway, phone })
    // What the till does next may take a moment.
    const asked = await until(async () => phones.asked[count])
    // Marking the request is how the phone pays; the till has to find out by itself.
    asked.status = 'completed'
    // Of a split bill, the first open part must change; otherwise the cart must be empty. Going on
    // earlier would read the old amount as still due.
    await until(async () => {
      const seen = await tell(till, { do: 'wait' })
      return split ? seen.split?.[0] !== split[0] : seen.lines.length === 0
    })
    // Snippe's payments count as "Others", unless they pay a part.
    const way = gateway === 'kenya' ? 'M-Pesa Kenya' : split ? 'M-Pesa' : 'Others'
    return { way, amount: asked.amount * 100 }
  }

  async function take({ split, due }: Answer): Promise<Sale['parts'][number]> {
    const way = pick<ByHand>(['Cash', 'Cash', 'Cheque', 'NMB', 'Complimentary'])
    // Tendering is tried for cash on an unsplit bill, half of the time. The amount booked is what
    // was due before paying.
    await tell(till, way === 'Cash' && !split && roll(2) ? { do: 'tender' } : { do: 'take', by: way })
    return { way, amount: Math.round(due * 100) }
  }

  /** Takes what the screen says is due, until nothing is. */
  async function charge(rung: Omit<Sale, 'parts' | 'letGo'>): Promise<Sale> {
    const { due } = billOf(rung)
    let seen = await tell(till, { do: 'look' })
    // A wrong price is noted and the sale goes on, so one month can show several.
    if (Math.round(seen.due * 100) !== due)
      wrongs.push(`WRONG PRICE: the till asks for ${seen.due} in place of ${money(due)}.`)
    // One bill in four is split, into two or three parts.
    if (roll(4) === 0) seen = await tell(till, { do: 'split', parts: 2 + roll(2) })
    const parts: Sale['parts'] = []
    while (seen.due > 0) {
      parts.push(isOnline && roll(3) === 0 ? await askPhone(seen) : await take(seen))
      seen = await tell(till, { do: 'look' })
    }
    const goods = rung.lines.map(({ quantity, dish }) => `${quantity} ${dish.name}`)
    const paid = parts.map(({ way, amount }) => `${money(amount)} by ${way}`)
    note(`${isOnline ? '' : 'offline, '}${goods.join(', ')}: ${paid.join(', ')}`)
    // What the parts leave open was let go: if 1,752.75 is due and a phone pays 1,752, it is 75
    // cents.
    return { ...rung, parts, letGo: parts.reduce((left, { amount }) => left - amount, due) }
  }

  async function ringUp() {
    const lines = drawLines()
    const customer = pick(customers)
    const discount = roll(3) ? 0 : 1 + roll(5000)
    // The ledger counts discounts in cents, the till takes them in whole units, so 250 here
    // becomes 2.5 there.
    const rung = lines.map(({ dish, quantity, discount: off }) => ({
      dish: dish.name,
      quantity,
      discount: off / 100,
    }))
    await tell(till, {
      do: 'ring up',
      sale: { customerId: customer.id, lines: rung, discount: discount / 100 },
    })
    return { lines, discount, customer: customer.name }
  }

  const book = (sale: Sale) => (isOnline ? sales : unsent).push(sale)
  // Asked for at payment, so a table that ordered on one day and pays on another counts for the
  // day and the member of the payment.
  const circumstances = () => ({ date: now.date, hour: now.hour, member: member?.name ?? null })

  async function sell() {
    const rung = await ringUp()
    book(await charge({ ...rung, ...circumstances() }))
  }

  const tickets: { id: string; rung: Awaited<ReturnType<typeof ringUp>> }[] = []

  async function openTicket() {
    const rung = await ringUp()
    // The number can repeat once tables have paid; tickets are recalled by id.
    const { result } = await tell(till, { do: 'save ticket', name: `Table ${tickets.length + 1}` })
    tickets.push({ id: result as string, rung })
    note('A table orders')
  }

  async function payTicket() {
    // The oldest table pays first. Callers make sure that there is one.
    const { id, rung } = tickets.shift()!
    await tell(till, { do: 'recall', ticketId: id })
    note('A table pays')
    book(await charge({ ...rung, ...circumstances() }))
  }

  async function sellOnline() {
    const [dish, quantity] = [pick(wares), 1 + roll(3)]
    const total = dish.price * quantity
    const line = {
      itemId: dish.id,
      variationId: dish.variationId,
      name: dish.name,
      quantity,
      unitPrice: dish.price,
    }
    const amounts = { subtotal_amount: total, total_amount: total, line_items: [line] }
    const order = await placeOnlineOrder(owner.userId, line, amounts)
    await payOnline(order.id, { amount: total })
    await tell(till, { do: 'take in', orderId: order.id })
    note(`An online order: ${quantity} ${dish.name}, ${total}`)
    const amount = Math.round(total * 100)
    // Without taxes in the ledger, no levy comes on top and the bill is exactly the total that was
    // paid online.
    const lines = [{ dish: { ...dish, taxes: [] }, quantity, discount: 0 }]
    // Goes straight into sales, as this is called online only. It has no member, even while
    // somebody is clocked in.
    sales.push({
      ...circumstances(),
      member: null,
      customer: null,
      lines,
      discount: 0,
      parts: [{ way: 'card', amount }],
      letGo: 0,
    })
  }

  /** The sale of just now belonged to another day. */
  async function backdate() {
    // The newest payment must be that of the last sale booked, so this may follow only a sale made
    // online, which is in both places by then.
    const newest = owner.client
      .from('payments')
      .select('reference')
      .order('id', { ascending: false })
      .limit(1)
    const { data } = await newest.single().throwOnError()
    // From the 1st up to today: on the 12th, roll gives 0 to 11 and the day is 1 to 12. On today
    // itself the hour may lie ahead of the clock.
    const to = { date: dateOf(1 + roll(Number(now.date.slice(8)))), hour: roll(24), minute: roll(60) }
    await tell(till, { do: 'backdate', reference: data.reference, to })
    Object.assign(sales.at(-1)!, { date: to.date, hour: to.hour })
    note(`That was sold on ${to.date}, ${pad(to.hour)}:${pad(to.minute)}`)
  }

  // The owner looks at them

  async function look(period: Period) {
    // Totals are never asked for together with a member; otherwise they are refused half of the
    // time.
    const hasTotals = !period.member && roll(2) === 0
    await tell(office, { do: 'set the clock', at: now })
    const { result } = await tell(office, { do: 'report', period, hasTotals })
    // Dates written year first compare correctly as text. Unsent sales are left out, because the
    // office cannot have them yet.
    const counted = sales.filter(
      (sale) =>
        sale.date >= period.first &&
        sale.date <= period.last &&
        (!period.member || sale.member === period.member.name),
    )
    const { first, last, isToday, member: one } = period
    const title = [isToday ? 'today' : `${first} to ${last}`, one?.name, hasTotals && 'with totals']
    const name = title.filter(Boolean).join(', ')
    note(`The owner looks at ${name}: ${counted.length} sales`)
    const found = auditReport(result as SeenReport, counted, period)
    wrongs.push(...found.map((wrong) => `${wrong} (${now.date}: ${name})`))
  }

  async function lookAround() {
    const [one, other] = [1 + roll(lastDay), 1 + roll(lastDay)]
    const period = { first: dateOf(Math.min(one, other)), last: dateOf(Math.max(one, other)) }
    await look(roll(3) ? period : { first: now.date, last: now.date, isToday: true })
  }

  async function trade(day: number) {
    const opens = roll(20)
    member = staff.length > 0 ? pick(staff) : null
    await tell(till, { do: 'clock in', member })
    story.push(`${dateOf(day)}${day === change ? ', the clocks change' : ''}: ${member?.name ?? 'the owner'}`)
    // Minutes since midnight, from opening time to 23:59 at the latest: a shop that opens at 19
    // draws from 1,140 to 1,439.
    const minutes = Array.from({ length: 2 + roll(4) }, () => opens * 60 + roll((24 - opens) * 60))
    // In order, so that the till's clock does not run backwards within a day.
    for (const minute of minutes.sort((one, next) => one - next)) {
      await moveTo(day, Math.floor(minute / 60), minute % 60)
      // The network goes with a chance of one in six and comes back with one in three.
      if (roll(isOnline ? 6 : 3) === 0) await changeNetwork()
      const chance = roll(10)
      // Of ten throws, two open a table, two pay one and one is an online order. With no table
      // waiting, the throws for paying become online orders too, or plain sales when offline.
      if (chance < 2) await openTicket()
      else if (chance < 4 && tickets.length > 0) await payTicket()
      else if (chance < 5 && isOnline) await sellOnline()
      else {
        await sell()
        if (isOnline && roll(6) === 0) await backdate()
      }
    }
    if (roll(2)) await lookAround()
  }

  async function closeMonth() {
    // The network must be back and the till synced before the last looks, or sales made offline
    // would be missing from them.
    if (!isOnline) await changeNetwork()
    await send()
    await moveTo(lastDay, 23, 59)
    story.push('In the end:')
    const whole = { first: dateOf(1), last: dateOf(lastDay) }
    await look(whole)
    // The day of the change is looked at alone in every month, as its hours are the likeliest to
    // slip into a neighbouring day.
    await look({ first: dateOf(change), last: dateOf(change) })
    if (staff.length > 0) await look({ ...whole, member: pick(staff) })
    await lookAround()
  }

  /** The checks at the end of a shift go back a week from the machine's own time. */
  async function endToday() {
    // The till now runs on the machine's time while now stays at the last minute of the month. The
    // sales booked below keep that date, which does not matter because no report is read after
    // this.
    await tell(till, { do: 'set the clock', at: null })
    while (tickets.length > 0) await payTicket()
    await sell()
    await sellOnline()
    const { result } = await tell(till, { do: 'reconcile' })
    for (const finding of result as object[]) wrongs.push(`NOT SAFE TO CLOSE: ${JSON.stringify(finding)}`)
  }

  try {
    const { email, password } = owner
    const { kenyanGatewayUrl } = phones
    const opening: Order = { do: 'open', email, password, locationId, menu: wares, kenyanGatewayUrl }
    for (const register of [till, office]) {
      await tell(register, opening)
      await tell(register, { do: 'connect', isOnline: true })
      await tell(register, { do: 'sync' })
    }
    // The day of the change is always among them, and days drawn twice count once, so a month has
    // one to six days of trade.
    const days = new Set([change, ...Array.from({ length: 5 }, () => 1 + roll(lastDay))])
    // Sorted as numbers; the default order is that of text and would put 10 before 9.
    for (const day of [...days].sort((one, next) => one - next)) await trade(day)
    await closeMonth()
    await endToday()
    return { seed, story: [`${month} in ${zone}`, ...story], wrongs }
  } catch (error) {
    // Carries the seed and the story so far, to play the month again and see where it stopped.
    throw new Error(`Month ${seed}\n${story.join('\n')}`, { cause: error })
  } finally {
    // The registers end before their directories are removed.
    for (const register of [till, office]) register.end()
    await phones.close()
    rmSync(files, { recursive: true, force: true })
  }
}
