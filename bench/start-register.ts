/*
 * Forks a register process and turns its messages into promises. Each order carries a number, and
 * the answer with that number settles the matching promise, so answers may come back in any order.
 */
import { fork } from 'node:child_process'
import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import type { Order, Traffic } from './register'

/** A register in a process of its own, as `register.tsx` has it. It may be asked for several things at once. */
export function startRegister() {
  // Each register gets a new temporary data directory, so two of them share no stored data. Its
  // errors still show in this terminal.
  const register = fork(join(__dirname, 'register.tsx'), {
    execArgv: ['--require', 'tsx/cjs'],
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    env: { ...process.env, REGISTER_DATA_DIR: mkdtempSync(join(tmpdir(), 'register-')) },
  })
  const waiting = new Map<number, { resolve: (result: unknown) => void; reject: (error: Error) => void }>()
  let last = 0
  register.on('message', ({ number, result, error }: { number: number; result: unknown; error?: string }) => {
    const { resolve, reject } = waiting.get(number)!
    waiting.delete(number)
    if (error) reject(new Error(error))
    else resolve(result)
  })
  const ask = (order: Order) =>
    new Promise<unknown>((resolve, reject) => {
      // No other call can run between raising the number and sending it, so both lines use the
      // same one.
      waiting.set(++last, { resolve, reject })
      register.send({ number: last, order })
    })
  return { ask, count: () => ask({ do: 'count' }) as Promise<Traffic> }
}
