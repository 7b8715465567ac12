import type { Wire } from '@/services/platform/device/wire'
import { withTimeLimit } from '@/utils/time'

import { patience, startClock, timeToPrint } from './patience'
import { PrinterError } from './printer-error'

/** DLE EOT: answered at once, also without paper. Its answers have the bits 1 and 4, and neither 0 nor 7. */
const HOW_ARE_YOU = '\x10\x04\x01\x10\x04\x02\x10\x04\x04'
const isStatus = (byte: number) => (byte & 0x93) === 0x12
/** GS r: answered when all before it is on paper. */
const HAVE_YOU_PRINTED = '\x1dr\x01'
const isDone = (byte: number) => (byte & 0x90) === 0
const isDoneWithoutPaper = (byte: number) => (byte & 0x0c) === 0x0c

/** How a printer has answered so far. */
export interface PrinterHabits {
  tellsStatus?: boolean
  tellsEnd?: boolean
  /** When it has cut the paper. */
  hangsUp?: boolean
}

export interface PrintHooks {
  /** Right before the text is sent: from here on it may be on paper. */
  onSending?: () => Promise<void>
  /** The printer has the text and cannot go on. */
  onTrouble?: (error: PrinterError) => void
  /** How long to wait for it then. */
  holdFor?: number
  /** How often to look for a network printer that does not answer. */
  tries?: number
}

/** Keeps what a printer says until somebody asks for it. */
export function createInbox() {
  let bytes: number[] = []
  let ending: { isLoss: boolean } | null = null
  let look = () => {}

  const take = (isWanted: (byte: number) => boolean) => {
    const taken = bytes.filter(isWanted)
    bytes = bytes.filter((byte) => !isWanted(byte))
    return taken
  }
  return {
    onData(text: string) {
      for (const character of text) bytes.push(character.charCodeAt(0))
      look()
    },
    /** Only the first report of the end counts. */
    onEnd(error?: unknown) {
      ending ??= { isLoss: error !== undefined }
      look()
    },
    hasEnded: () => ending !== null,
    isLost: () => ending?.isLoss === true,
    has: (isWanted: (byte: number) => boolean) => bytes.some(isWanted),
    take,
    /** Until so many of the wanted bytes are here, the connection has ended, or the time is up. */
    wait: (ms: number, isWanted: (byte: number) => boolean = () => false, count = 1) =>
      new Promise<void>((resolve) => {
        const timer = setTimeout(finish, ms)
        look = () => {
          if (ending || bytes.filter(isWanted).length >= count) finish()
        }
        look()
        function finish() {
          clearTimeout(timer)
          look = () => {}
          resolve()
        }
      }),
  }
}

export type Inbox = ReturnType<typeof createInbox>

function findTrouble(answers: number[]): string | null {
  const [printer, offline, paper] = answers.slice(-3)
  if (printer === undefined) return null
  if (offline === undefined || paper === undefined || answers.length % 3 !== 0)
    return answers.some((byte) => byte & 0x60) ? 'is out of paper or not ready' : null
  if (paper & 0x60 || offline & 0x20) return 'is out of paper'
  if (offline & 0x04) return 'is open'
  if (offline & 0x40) return 'reports an error'
  return printer & 0x08 ? 'is not ready' : null
}

/**
 * Prints a text over an open connection, and leaves in `habits` what it has learnt. A printer that answers has printed
 * when it says so, or when it was fine, has taken all and hangs up. One that never answers is believed to print what it
 * takes, unless it breaks off.
 */
export async function converse(
  wire: Wire,
  inbox: Inbox,
  text: string,
  habits: PrinterHabits,
  { onSending, onTrouble, holdFor = patience.busy }: PrintHooks = {},
): Promise<void> {
  const allowance = patience.silence + timeToPrint(text)

  async function ask(ms: number): Promise<number[]> {
    await withTimeLimit(wire.write(HOW_ARE_YOU), ms, () => undefined)
    await inbox.wait(ms, isStatus)
    // Some answer only a part of the questions.
    if (inbox.has(isStatus)) await inbox.wait(patience.poll / 4, isStatus, 3)
    return inbox.take(isStatus)
  }

  async function greet() {
    const { tellsStatus } = habits
    const time = tellsStatus === undefined ? patience.answer : tellsStatus ? patience.silence : patience.mute
    const answers = await ask(time).catch((error): number[] => {
      throw new PrinterError('hung up', 'busy', error)
    })
    if (answers.length === 0 && inbox.hasEnded()) throw new PrinterError('hung up', 'busy')
    if (answers.length === 0 && tellsStatus) throw new PrinterError('does not answer', 'unready')
    habits.tellsStatus = answers.length > 0
    const trouble = findTrouble(answers)
    if (trouble) throw new PrinterError(trouble, 'unready')
  }

  async function send(bytes: string) {
    try {
      await withTimeLimit(wire.write(bytes), allowance, () => {
        throw new Error('it took too long')
      })
    } catch (error) {
      throw new PrinterError('did not take all', 'unclear', error)
    }
    if (inbox.hasEnded()) throw new PrinterError('did not take all', 'unclear')
  }

  /** How the printer has shown that it is done. "fine": it cannot say so, but has been ready for long enough. */
  async function awaitPrint(): Promise<'told' | 'hung up' | 'fine'> {
    const longest = timeToPrint(text) + (habits.tellsEnd === false && !habits.hangsUp ? 0 : patience.end * 3)
    let sinceFine = startClock()
    let sinceAnswer = startClock()
    let sinceTrouble: (() => number) | null = null
    for (;;) {
      await inbox.wait(patience.poll, isDone)
      const [done] = inbox.take(isDone)
      if (done !== undefined) {
        if (isDoneWithoutPaper(done)) throw new PrinterError('ran out of paper', 'unclear')
        return 'told'
      }
      if (inbox.hasEnded()) {
        habits.hangsUp = true
        if (inbox.isLost() || sinceTrouble) throw new PrinterError('was cut off', 'unclear')
        return 'hung up'
      }
      const answers = await ask(patience.poll).catch((): number[] => [])
      const trouble = findTrouble(answers)
      if (answers.length > 0) sinceAnswer = startClock()
      else if (sinceAnswer() > allowance) throw new PrinterError('stopped answering', 'unclear')
      if (trouble) {
        sinceTrouble ??= startClock()
        sinceFine = startClock()
        onTrouble?.(new PrinterError(trouble, 'unready'))
        if (sinceTrouble() > holdFor) throw new PrinterError(trouble, 'unclear')
      } else if (answers.length > 0) {
        sinceTrouble = null
        if (sinceFine() > longest) return 'fine'
      }
    }
  }

  await greet()
  await onSending?.()
  if (inbox.hasEnded()) throw new PrinterError('hung up', 'busy')
  // Do not ask a printer that hangs up after each print: an unread question makes that look like a lost connection.
  const isAsked = habits.tellsStatus && habits.tellsEnd !== false && !habits.hangsUp
  await send(text + (isAsked ? HAVE_YOU_PRINTED : ''))
  if (habits.tellsStatus) {
    const end = await awaitPrint()
    habits.hangsUp = end === 'hung up'
    if (isAsked && end !== 'hung up') habits.tellsEnd = end === 'told'
    if (end !== 'fine') return
  }
  // Wait until the printer hangs up: then it has taken all. Closed before that, the rest of the text may be lost.
  wire.finish?.()
  if (wire.finish) await inbox.wait(patience.end + timeToPrint(text))
  if (!habits.tellsStatus && inbox.isLost()) throw new PrinterError('was cut off', 'unclear')
}
