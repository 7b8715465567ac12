import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import { createDice } from '../dice'
import type { Mishaps } from '../mishaps'
import type { Run } from '../random-runs'
import { startRegisterProcess } from '../register-process'
import { goneUnits } from '../stocked-menu'
import { audit, type Guest } from './audit'
import type { Answer, ByHand, NewLine, Order, Sale } from './orders'
import { startPhones } from './phones'
import { openShop, readBooks } from './shop'

/** One cashier serves the guests. Some pay twice, some late, some go away, and some pay in parts between two others. */
export async function playDay(seed: number): Promise<Run> {
  // The first throws of neighbouring seeds are nearly the same.
  const roll = createDice(Math.imul(seed, 0x9e3779b1))
  const pick = <Entry>(list: readonly Entry[]): Entry => list[roll(list.length)]!
  const files = mkdtempSync(join(tmpdir(), 'till-'))
  const phones = await startPhones()
  const { asked, kenyanGatewayUrl } = phones
  const shop = await openShop(phones.snippeSettings)
  const { owner, locationId, menu } = shop
  const { email, password } = owner
  const guests: Guest[] = []
  const story: string[] = []
  let isOnline = true
  let isOver = false

  // The register, which is started again whenever it dies

  const told: string[] = []
  async function start() {
    const register = startRegisterProcess('test/till/register.ts', files)
    const opening: Order = { do: 'open', email, password, locationId, menu, kenyanGatewayUrl }
    const opened = (await register.ask(opening)) as { result: Answer } | null
    if (!opened || opened.result.refusal)
      throw new Error(`The register does not start: ${opened?.result.refusal}`)
    const connection: Order = { do: 'connect', isOnline }
    await register.ask(connection)
    told.push(...opened.result.told)
    register.onExit(() => {
      if (isOver) return
      running = start()
      // Whoever gives the next order hears of it.
      running.catch(() => undefined)
    })
    return register
  }
  let running = start()

  /** Null when it died before it answered. */
  async function tell(order: Order, ahead?: Mishaps): Promise<Answer | null> {
    const answer = (await (await running).ask(order, ahead)) as { result: Answer } | null
    if (answer) told.push(...answer.result.told)
    return answer && answer.result
  }

  /** For orders without mishaps. */
  async function ask(order: Order): Promise<Answer> {
    const answer = await tell(order)
    if (!answer) throw new Error(`The register died without a reason: ${order.do}`)
    return answer
  }

  function drawMishaps(): { mishaps?: Mishaps; words: string } {
    const chance = roll(100)
    phones.prepareFaults(() => chance >= 70 && roll(5) === 0)
    const before = Array.from({ length: roll(5) }, () => 'answered' as const)
    if (chance < 10) return { mishaps: { requests: [], statementsLeft: roll(30) }, words: ', may die' }
    if (chance < 16) return { mishaps: { requests: [...before, 'fatal'] }, words: ', may die' }
    if (chance < 24) return { mishaps: { requests: [...before, 'lost'] }, words: ', may lose a request' }
    if (chance < 32)
      return { mishaps: { requests: [...before, 'unanswered'] }, words: ', may lose an answer' }
    return { words: '' }
  }

  /** One press that may go wrong. Its end is told, and what the cashier reads. */
  async function press(text: string, order: Order): Promise<Answer | null> {
    const { mishaps, words } = drawMishaps()
    const answer = await tell(order, mishaps)
    phones.prepareFaults(() => false)
    const outcome = answer ? (answer.refusal ?? answer.result ?? 'done') : 'the register died'
    note(`${text}${isOnline ? '' : ' (offline)'}${words} -> ${String(outcome)}`)
    return answer
  }

  function note(text: string) {
    story.push(`    ${text}`)
    for (const alert of told.splice(0)) story.push(`        reads "${alert}"`)
  }

  // Guests

  const countLines = (lines: readonly { quantity: number }[]) =>
    lines.reduce((sum, { quantity }) => sum + quantity, 0)

  function welcome(): { guest: Guest; sale: Sale } {
    const index = guests.length
    const dish = menu[index]!.name
    const lines: NewLine[] = [
      { dish, quantity: 1 + roll(3), discount: roll(3) ? undefined : 10.5 + roll(50) },
    ]
    const sale = { customerId: shop.customerIds[index]!, lines, discount: roll(3) ? 0 : 7.77 + roll(60) }
    const phone = `${roll(2) ? '255' : '254'}7123450${String(index).padStart(2, '0')}`
    const guest: Guest = {
      name: `Guest ${index + 1}`,
      customerId: sale.customerId,
      phone,
      taken: 0,
      dish,
      sold: 0,
      mayBeSold: [],
    }
    guests.push(guest)
    return { guest, sale }
  }

  /** Some phone that was asked, at any time before. Now and then one pays after its gateway has said no. */
  function phonePays(): void {
    const isRefused = roll(6) === 0
    const open = asked.filter(({ status }) => status === (isRefused ? 'failed' : 'pending'))
    if (open.length === 0) return
    const one = pick(open)
    one.status = isRefused || roll(4) ? 'completed' : 'failed'
    const guest = guests.find(({ phone }) => phone === one.phone)!
    note(`${guest.name} ${one.status === 'completed' ? 'pays' : 'refuses'} ${one.amount} on the phone`)
  }

  async function takeByHand(guest: Guest, seen: Answer): Promise<Answer | null> {
    const by = pick<ByHand>(['Cash', 'Cash', 'Cash', 'Cheque', 'NMB', 'Complimentary'])
    const isOnlyRecord = seen.split !== null && seen.split[0] === seen.split[1]
    const isLate = asked.some(({ status }) => status !== 'failed') && roll(2) === 0
    if (isLate) phonePays()
    const isTendered = by === 'Cash' && !seen.split && roll(2) === 0
    const answer = await press(`takes ${seen.due} by ${by}${isLate ? ', as the phones are asked' : ''}`, {
      ...(isTendered ? { do: 'tender', isLate } : { do: 'take', by, isLate }),
    })
    const isTaken =
      answer?.result !== 'failed' && !(answer?.refusal && !/had paid already/.test(answer.refusal))
    if (isTaken && !isOnlyRecord && by !== 'Complimentary') guest.taken += Math.round(seen.due * 100)
    return answer
  }

  /** `askedFor` gets the number of units that the phone was asked to pay for. */
  async function payByPhone(guest: Guest, seen: Answer, askedFor: number[]): Promise<Answer | null> {
    const gateway = guest.phone.startsWith('255') ? 'snippe' : 'kenya'
    if (!seen.split) askedFor.push(countLines(seen.lines))
    const asksAgain = roll(4) === 0
    const question = `asks the phone ${asksAgain ? 'again ' : ''}for ${seen.due}`
    let answer = await press(question, { do: 'ask phone', gateway, phone: guest.phone, asksAgain })
    for (let round = 0; answer && round < 4; round++) {
      const chance = roll(10)
      if (chance > 7) break
      if (chance < 5) phonePays()
      answer = await press('waits', { do: 'wait' })
      if (
        !answer ||
        countLines(answer.lines) < countLines(seen.lines) ||
        answer.split?.[0] !== seen.split?.[0]
      )
        return answer
    }
    return answer && roll(3) > 0 ? ask({ do: 'close the sheet' }) : answer
  }

  /** The split waits while another guest is served. Null when it was paid to its end meanwhile. */
  async function stepAside({ name, customerId }: Guest): Promise<Answer | null> {
    await ask({ do: 'clear' })
    note(`${name} steps aside`)
    await serve()
    const seen = await ask({ do: 'come back', customerId })
    story.push(`${name} is back`)
    return seen.split && seen
  }

  /** Until the guest has paid, or goes away. */
  async function serve() {
    const { guest, sale } = welcome()
    let seen = await ask({ do: 'ring up', sale })
    story.push(`${guest.name}: ${countLines(sale.lines)} ${guest.dish}, ${seen.due}`)
    /** In the cart, or in the split that is left of it after a restart. */
    let goods = countLines(seen.lines)
    let askedFor: number[] = []
    /** Only the first cart can be rung up again as it was. */
    let isFirst = true
    for (let turn = 0; goods > 0; turn++) {
      const before = seen
      const toldBefore = story.length
      const isDue = !seen.split || seen.split[0] < seen.split[1]
      const chance = isDue ? roll(22) : 0
      if (chance === 21 || turn > 14) {
        guest.mayBeSold.push(askedFor)
        if (seen.split) await ask({ do: 'drop split' })
        await ask({ do: 'clear' })
        return note(`${guest.name} goes away`)
      }
      if (seen.split && seen.lines.length > 0 && guests.length < menu.length && roll(2) === 0) {
        const back = await stepAside(guest)
        if (!back) {
          // A phone that was asked before the split may have paid for fewer units.
          if (askedFor.length > 0) guest.mayBeSold.push([goods, ...askedFor])
          else guest.sold += goods
          return
        }
        seen = back
        isFirst = false
        continue
      }
      let answer: Answer | null
      if (chance < 9) answer = await takeByHand(guest, seen)
      else if (chance < 16) answer = await payByPhone(guest, seen, askedFor)
      else if (chance < 19 && !seen.split) {
        const parts = 2 + roll(3)
        answer = await ask(roll(2) ? { do: 'split', parts } : { do: 'split', first: Math.ceil(seen.due / 3) })
        note(`splits ${seen.due}`)
      } else if (chance < 20 && !seen.split) {
        const line = { dish: guest.dish, quantity: 1 }
        answer = await ask({ do: 'ring up', sale: { ...sale, lines: [line], discount: 0 } })
        goods++
        isFirst = false
        note(`rings up 1 ${guest.dish} more`)
      } else answer = await press('waits', { do: 'wait' })

      if (answer) {
        seen = answer
        const left = seen.lines.length > 0 || !seen.split ? countLines(seen.lines) : goods
        if (left === goods) continue
        guest.sold += goods - left
        goods = left
        askedFor = []
        isFirst = false
        continue
      }

      // Back at the register, the cart is gone.
      seen = await ask({ do: 'look' })
      note('starts the register again')
      const own = `(****${guest.phone.slice(-4)})`
      const isTold = story
        .slice(toldBefore)
        .some(
          (line) =>
            /do not charge it again/i.test(line) && (line.includes(own) || line.includes('taken before')),
        )
      if (seen.split) continue
      if (before.split || chance < 9) {
        guest.sold += goods
        return
      }
      if (isTold || !isFirst) {
        // Units that were rung up later are not sold. Asked several times for more and more units, the phone may have
        // paid any of these requests.
        if (isTold && new Set(askedFor).size < 2) guest.sold += askedFor[0] ?? 0
        else guest.mayBeSold.push(askedFor)
        return
      }
      seen = await ask({ do: 'ring up', sale })
      note('rings it up again')
    }
  }

  async function changeNetwork() {
    isOnline = !isOnline
    await ask({ do: 'connect', isOnline })
    story.push(isOnline ? 'The network is back' : 'The network is gone')
  }

  /** Whoever was asked has answered by now, and everything is sent. */
  async function closeUp(): Promise<string[]> {
    if (!isOnline) await changeNetwork()
    for (const one of asked) if (one.status === 'pending') one.status = 'failed'
    story.push('In the end:')
    let isWaiting = true
    for (let round = 0; round < 6 && (isWaiting || round < 3); round++) {
      await ask({ do: 'wait', minutes: 4 })
      isWaiting = (await ask({ do: 'sync' })).isWaiting
    }
    note('closes')
    return isWaiting ? ['STILL WAITING: the register cannot send everything.'] : []
  }

  async function check(): Promise<string[]> {
    const books = await readBooks(shop)
    const stocks = (await ask({ do: 'read stock' })).result as { id: string; stock: number }[]
    books.goneFromStock['the register'] = goneUnits(menu, stocks)
    const receipts = (await ask({ do: 'read receipts' })).result as Record<string, string>
    for (const payment of books.payments) {
      const { customerId, amount, status, method, lines } = payment
      payment.receipt = receipts[payment.reference]
      const guest = guests.find((one) => one.customerId === customerId)?.name
      const goods = lines.map(({ dish, quantity }) => `${quantity} ${dish}`).join(', ') || 'nothing'
      story.push(`    ${guest}: ${amount / 100} by ${method} (${status}) for ${goods}`)
    }
    return audit(books, guests, asked)
  }

  try {
    await ask({ do: 'sync' })
    while (guests.length < menu.length) {
      if (roll(isOnline ? 8 : 3) === 0) await changeNetwork()
      await serve()
    }
    const stillWaiting = await closeUp()
    return { seed, story, wrongs: [...stillWaiting, ...(await check())] }
  } catch (error) {
    throw new Error(`Day ${seed}\n${story.join('\n')}`, { cause: error })
  } finally {
    isOver = true
    void running.then((register) => register.end())
    await phones.close()
    rmSync(files, { recursive: true, force: true })
  }
}
