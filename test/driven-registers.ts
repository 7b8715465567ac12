import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'

import type { Order } from './driven-register'
import type { Mishaps } from './mishaps'
import { endRegisterProcesses, startRegisterProcess } from './register-process'

const folder = mkdtempSync(join(tmpdir(), 'registers-'))
afterAll(() => {
  endRegisterProcesses()
  rmSync(folder, { recursive: true, force: true })
})

/**
 * A register that starts again on the same files whenever it has died. Then it gets the last order again, as from a
 * cashier.
 */
export function createRegister(opening: Order) {
  let register: ReturnType<typeof startRegisterProcess> | null = null
  let connection: Order = { do: 'connect', isOnline: true }
  const files = mkdtempSync(join(folder, 'register-'))

  async function start() {
    const started = startRegisterProcess('test/driven-register.ts', files)
    started.onExit(() => {
      register = null
    })
    await started.ask(opening)
    await started.ask(connection)
    return started
  }

  return async function tell(order: Order, ahead?: Mishaps): Promise<unknown> {
    if (order.do === 'connect') connection = order
    register ??= await start()
    const answer = await register.ask(order, ahead)
    return answer ? answer.result : tell(order)
  }
}
