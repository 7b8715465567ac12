import { mayBeOnline } from '@/services/platform/online'
import { tellUntilRead } from '@/services/platform/unread-notices'
import { messageOf } from '@/utils/errors'

import {
  findPush,
  forgetPush,
  hasReference,
  isPushOf,
  listPushes,
  noteRefusal,
  noticeOf,
  type Push,
} from './kept-pushes'
import { settlePaidPush, type Till, waitingSheets } from './paid-push'
import { recordUncounted } from './push-records'
import { ageOf, POLL_EVERY_MS, readStatus } from './push-status'
import { wasCutOff } from './sale-id'
import { askForReference } from './snippe-push'

const MINUTE_MS = 60_000
/** An older push is hardly ever paid, nor is a refused one. */
const LIKELY_FOR_MS = 10 * MINUTE_MS
const SELDOM_EVERY_MS = 5 * MINUTE_MS
const isLikely = (push: Push) => !push.refusedAt && ageOf(push) < LIKELY_FOR_MS
const GIVE_UP_AFTER_MS = 24 * 60 * MINUTE_MS

/** Nobody has heard how it ended, and nobody will ask any more. */
async function endUnsettled(push: Push): Promise<void> {
  const isTold = push.refusedAt || (push.gateway === 'snippe' && push.isReported)
  const advice =
    'The gateway has never said how it ended, so it counts as no sale. Check there whether it was paid.'
  if (!isTold) await recordUncounted(push, 'Unconfirmed', advice)
  forgetPush(push)
}

async function check(kept: Push, till: Till): Promise<void> {
  const push = kept.gateway === 'snippe' && !hasReference(kept) ? await askForReference(kept, till) : kept
  if (!push || !hasReference(push)) return
  const status = await readStatus(push)
  if (waitingSheets.has(push.key)) return
  if (status === 'paid') return settlePaidPush(push, till)
  if (status === 'open') return
  const refused = findPush(push)
  if (!refused || refused.refusedAt) return
  noteRefusal(refused)
  const isAskedElsewhere = listPushes().some((other) => !other.refusedAt && isPushOf(other, refused.saleId))
  // The cart is empty since then: nothing else says that the goods are still to be paid.
  if (!wasCutOff(refused) || isAskedElsewhere) return
  const notice = await noticeOf(
    refused,
    'Payment Not Completed',
    (payment) =>
      `${payment}, asked for before the register closed, is not paid: ${status.refusal}\n\nThe sale is not recorded: charge it again.`,
  )
  tellUntilRead(till.alert, ...notice)
}

/** Asks once about the pushes that nobody waits for any more, and records those that were paid. Never throws. */
export async function checkLeftPushes(
  till: Till,
  isMeant: (push: Push) => boolean = () => true,
): Promise<void> {
  const left = listPushes().filter((push) => !waitingSheets.has(push.key) && isMeant(push))
  if (left.length === 0 || !(await mayBeOnline())) return
  for (const push of left) {
    try {
      await check(push, till).catch((error: unknown) => {
        // The gateway may only be out of reach after a holiday.
        if (ageOf(push) < 2 * GIVE_UP_AFTER_MS) throw error
      })
      const open = findPush(push)
      if (open && Date.now() - (open.refusedAt ?? open.sentAt) > GIVE_UP_AFTER_MS) await endUnsettled(open)
    } catch (error) {
      console.warn(`[pushes] ${push.key} is not settled yet: ${messageOf(error)}`)
    }
  }
}

function repeat(work: () => Promise<void>, everyMs: number): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined
  let isStopped = false
  async function round() {
    await work()
    if (!isStopped) timer = setTimeout(() => void round(), everyMs)
  }
  void round()
  return () => {
    isStopped = true
    clearTimeout(timer)
  }
}

/** For as long as the register is open, from when an interrupted split has been restored. Gives the way to stop. */
export function followLeftPushes(till: Till): () => void {
  const stops = [
    repeat(() => checkLeftPushes(till, isLikely), POLL_EVERY_MS),
    // On its own: a slow gateway must not hold up whoever stands at the counter.
    repeat(() => checkLeftPushes(till, (push) => !isLikely(push)), SELDOM_EVERY_MS),
  ]
  return () => stops.forEach((stop) => stop())
}
