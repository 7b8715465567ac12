import type { Answer } from '../answer-orders'
import type { Mishaps } from '../mishaps'
import { startRegisterProcess } from '../register-process'
import type { Line, Order } from './orders'

/** A waiter's register, over all its restarts on the same files. */
export interface Station {
  /** The waiter's. */
  name: string
  isOnline: boolean
  /** The ticket in its cart, with the lines that it was loaded with. */
  inCart: { ticketId: string; name: string; lines: Line[]; asOf: number } | null
  /** The last step at which it knew all that the backend did. */
  freshAt: number
  /** It has died since this was last set to false. */
  hasDied: boolean
  /** Null when it died before it answered. */
  tell: (order: Order, ahead?: Mishaps) => Promise<Answer | null>
  end: () => void
}

export function createStation(name: string, files: string, opening: Order): Station {
  async function start() {
    const register = startRegisterProcess('test/evening/register.ts', files)
    const opened = (await register.ask(opening)) as { result: Answer } | null
    if (!opened || opened.result.refusal) throw new Error(`${name} does not start: ${opened?.result.refusal}`)
    const connection: Order = { do: 'connect', isOnline: station.isOnline }
    await register.ask(connection)
    register.onExit(() => {
      if (isOver) return
      Object.assign(station, { hasDied: true, inCart: null })
      // At once, for it takes a while, and the others go on.
      running = start()
    })
    return register
  }

  const station: Station = {
    name,
    isOnline: true,
    inCart: null,
    freshAt: 0,
    hasDied: false,
    async tell(order, ahead) {
      const answer = (await (await running).ask(order, ahead)) as { result: Answer } | null
      return answer && answer.result
    },
    end() {
      isOver = true
      void running.then((register) => register.end())
    },
  }
  let isOver = false
  let running = start()
  return station
}
