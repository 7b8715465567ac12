import { type ChildProcess, fork } from 'node:child_process'
import { resolve } from 'node:path'

import type { Mishaps } from './mishaps'

const running = new Set<ChildProcess>()

export function endRegisterProcesses(): void {
  for (const register of running) register.kill('SIGKILL')
}

const noMishaps: Mishaps = { requests: [] }

/** A register in a process of its own. The program answers each order with `{ result }` or `{ error }`. */
export function startRegisterProcess(program: string, files: string, settings: Record<string, string> = {}) {
  const register = fork(resolve(program), {
    execArgv: ['--require', 'tsx/cjs'],
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
    env: { ...process.env, ...settings, REGISTER_DATA_DIR: files },
  })
  running.add(register)
  register.once('exit', () => running.delete(register))

  /** Null when the register did not live to answer. */
  const ask = (order: { do: string }, ahead = noMishaps) =>
    new Promise<{ result: unknown } | null>((answer, fail) => {
      const onExit = () => answer(null)
      register.once('exit', onExit)
      register.once('message', (message: { result: unknown; error?: string }) => {
        register.off('exit', onExit)
        if (message.error) fail(new Error(`${order.do}: ${message.error}`))
        else answer(message)
      })
      // One that has just died takes no order, and says so itself.
      register.send({ order, ahead }, () => undefined)
    })
  return {
    ask,
    onExit: (listener: () => void) => void register.once('exit', listener),
    end: () => void register.kill('SIGKILL'),
  }
}
