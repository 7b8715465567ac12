import { executeSelectQuery, getCachedUserId } from '@/services/platform/database/engine'
import { isSyncRunNeeded } from '@/services/sync/waiting-work'
import { messageOf } from '@/utils/errors'

import { type Mishaps, prepareMishaps, whenIdle } from './mishaps'

export interface Answer {
  result?: unknown
  /** Why it was not done. */
  refusal?: string
  /** The alerts that were read. */
  told: string[]
  /** Something has yet to reach the backend. */
  isWaiting: boolean
}

const countWaitingSales = async () =>
  (await executeSelectQuery("SELECT 1 FROM payments WHERE sync_status = 'pending'")).length

const isAnythingWaiting = async () =>
  Boolean(getCachedUserId()) && ((await isSyncRunNeeded()) || (await countWaitingSales()) > 0)

/**
 * The last call of a register's program: carries out one order after another, and answers each with what the screen
 * shows once everything has come to rest. With REGISTER_LOG set, it prints what the app logs.
 */
export function answerOrders<Order>(
  carryOut: (order: Order) => Promise<unknown>,
  look: () => Pick<Answer, 'told'>,
): void {
  async function answer(order: Order): Promise<Answer> {
    const outcome = await carryOut(order).then(
      (result) => ({ result: result ?? null }),
      (error) => ({ refusal: messageOf(error, String(error)) }),
    )
    await whenIdle()
    prepareMishaps({ requests: [] })
    const isWaiting = await isAnythingWaiting()
    return { ...outcome, ...look(), isWaiting }
  }

  const { error: complain } = console
  for (const method of ['log', 'warn', 'error'] as const)
    console[method] = (...words: unknown[]) => void (process.env.REGISTER_LOG && complain(...words))

  process.once('disconnect', () => process.exit())
  process.on('message', ({ order, ahead }: { order: Order; ahead: Mishaps }) => {
    prepareMishaps(ahead)
    answer(order).then(
      (result) => process.send!({ result }),
      (error) => process.send!({ error: String(error) }),
    )
  })
}
