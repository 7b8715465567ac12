import { performanceFeatures } from '@/services/app/performance-features'
import { findKeptPayment } from '@/services/domain/payments/stored-payments'
import { recordUnfinishedSplits } from '@/services/domain/payments/unfinished-split'
import { tellUnread, tellUntilRead } from '@/services/platform/unread-notices'
import { giveUpSplits, useSplitPaymentStore } from '@/store/useSplitPaymentStore'

import { findUnseen, type KeptHandOver, leaveHandOver, listCutOff, noticeOfHandOver } from './kept-hand-over'
import type { Till } from './pushes/paid-push'
import type { Progress } from './progress'
import { createRecording } from './recording'

const RECORDED = 'is recorded. Do not charge it again.'

async function tell({ alert }: Till, kept: KeptHandOver, { step, sale }: Progress): Promise<void> {
  const [title, outcome] = sale?.payment?.isSecond
    ? ['Paid Twice', 'was paid already. Give it back.']
    : ['Payment Successful', step === 'part paid' ? 'is a part of the split in progress.' : RECORDED]
  tellUntilRead(alert, ...(await noticeOfHandOver(kept, title!, outcome!)))
}

/** The app has ended on the success screen. */
async function tellUnseen(userId: string, till: Till): Promise<void> {
  const unseen = findUnseen()
  if (!unseen) return
  leaveHandOver(unseen)
  const { params, outcome = { step: 'recorded' } } = unseen
  const { isSecond, reference = params.reference } = outcome.sale?.payment ?? {}
  const payment = reference ? await findKeptPayment(userId, { reference }).catch(() => null) : null
  // That its ticket had been paid before may have come out afterwards, which has a notice of its own.
  if (isSecond || payment?.payment_status !== 'Paid Twice') await tell(till, unseen, outcome)
}

/** The app has ended between "Cash" and the record. Settles once the cashier is told what has become of it. */
const recordCutOff = (kept: KeptHandOver, till: Till) =>
  new Promise<void>((resolve) => {
    const { progress, takeUp } = createRecording(kept, { ...till, router: { dismissTo: () => undefined } })
    const stop = progress.subscribe((reached) => {
      if (reached.step === 'recording' || reached.step === 'failed') return
      stop()
      leaveHandOver(kept)
      resolve(tell(till, kept, reached))
    })
    // Refused, it is asked about by then.
    void takeUp().then(resolve)
  })

/** What an earlier run has taken money for, and had no time to finish. Call it once, when the register is open. */
export function takeUpPayments(userId: string, locationId: string, till: Till): void {
  const { hydrateRecovery, takeRestored } = useSplitPaymentStore.getState()
  if (hydrateRecovery(userId, locationId) && !performanceFeatures.checkoutRecovery) giveUpSplits()
  const isRestored = takeRestored()
  tellUnread(till.alert)
  // After the split, of which it may be a part.
  const told = [tellUnseen(userId, till), ...listCutOff(userId).map((kept) => recordCutOff(kept, till))]
  // The payment sheet of the next part would cover what is told of the last one.
  void Promise.allSettled(told).then(() =>
    useSplitPaymentStore.setState(({ isActive }) => ({ isRestored: isRestored && isActive })),
  )
  void recordUnfinishedSplits(userId)
}
