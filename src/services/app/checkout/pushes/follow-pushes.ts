import { mayBeOnline } from '@/services/platform/online'
import { tellUntilRead } from '@/services/platform/unread-notices'
import { messageOf } from '@/utils/errors'

import {
  describePush,
  findPush,
  forgetPush,
  hasReference,
  isPushOf,
  listPushes,
  type Push,
} from './kept-pushes'
import { settlePaidPush, type Till, waitingSheets } from './paid-push'
import { ageOf, POLL_EVERY_MS, readStatus } from './push-status'
import { wasCutOff } from './sale-id'
import { askForReference } from './snippe-push'

const MINUTE_MS = 60_000
/** An older push is hardly ever paid, and is asked about once in `SELDOM` rounds. */
const LIKELY_FOR_MS = 10 * MINUTE_MS
const SELDOM = 60
const GIVE_UP_AFTER_MS = 24 * 60 * MINUTE_MS

async function check(kept: Push, till: Till): Promise<void> {
  const push = kept.gateway === 'snippe' && !hasReference(kept) ? await askForReference(kept, till) : kept
  if (!push || !hasReference(push)) return
  const status = await readStatus(push)
  if (waitingSheets.has(push.key)) return
  if (status === 'paid') return settlePaidPush(push, till)
  if (status === 'open') return
  const refused = findPush(push)
  forgetPush(push)
  // The cart is empty since then: nothing else says that the goods are still to be paid.
  if (refused && wasCutOff(refused) && !listPushes().some((other) => isPushOf(other, refused.saleId)))
    tellUntilRead(
      till.alert,
      'Payment Not Completed',
      `${describePush(refused)}, asked for before the register closed, is not paid: ${status.refusal}\n\nThe sale is not recorded: charge it again.`,
    )
}

/** Asks once about the pushes that nobody waits for any more, and records those that were paid. Never throws. */
export async function checkLeftPushes(till: Till, maxAgeMs = Infinity): Promise<void> {
  const left = listPushes().filter((push) => !waitingSheets.has(push.key) && ageOf(push) < maxAgeMs)
  if (left.length === 0 || !(await mayBeOnline())) return
  for (const push of left) {
    try {
      await check(push, till)
      if (ageOf(push) > GIVE_UP_AFTER_MS) forgetPush(push)
    } catch (error) {
      console.warn(`[pushes] ${push.key} is not settled yet: ${messageOf(error)}`)
    }
  }
}

/** For as long as the register is open, from when an interrupted split has been restored. Gives the way to stop. */
export function followLeftPushes(till: Till): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isStopped = false
  async function round(count: number) {
    await checkLeftPushes(till, count % SELDOM === 0 ? Infinity : LIKELY_FOR_MS)
    if (!isStopped) timer = setTimeout(() => void round(count + 1), POLL_EVERY_MS)
  }
  void round(0)
  return () => {
    isStopped = true
    clearTimeout(timer)
  }
}
