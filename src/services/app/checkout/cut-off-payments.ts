import { performanceFeatures } from '@/services/app/performance-features'
import { findKeptPayment } from '@/services/domain/payments/stored-payments'
import { recordUnfinishedSplits } from '@/services/domain/payments/unfinished-split'
import { tellUnread, tellUntilRead } from '@/services/platform/unread-notices'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'

import { describeCutOff, findUnseen, type KeptHandOver, leaveHandOver, listCutOff } from './kept-hand-over'
import type { Till } from './pushes/paid-push'
import { createRecording, type Progress } from './recording'

const RECORDED = ', is recorded. Do not charge it again.'

function tell({ alert }: Till, kept: KeptHandOver, { step, sale }: Progress): void {
  const [title, outcome] = sale?.payment?.isSecond
    ? ['Paid Twice', ': the customer had paid already. Give it back.']
    : ['Payment Successful', step === 'part paid' ? ', is a part of the split in progress.' : RECORDED]
  tellUntilRead(alert, title!, describeCutOff(kept) + outcome)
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
  if (isSecond || payment?.payment_status !== 'Paid Twice') tell(till, unseen, outcome)
}

/** The app has ended between "Cash" and the record. */
function recordCutOffPayments(userId: string, till: Till): void {
  for (const kept of listCutOff(userId)) {
    const { progress, takeUp } = createRecording(kept, { ...till, router: { dismissTo: () => undefined } })
    const stop = progress.subscribe((reached) => {
      if (reached.step === 'recording' || reached.step === 'failed') return
      stop()
      tell(till, kept, reached)
      leaveHandOver(kept)
    })
    takeUp()
  }
}

/** What an earlier run has taken money for, and had no time to finish. Call it once, when the register is open. */
export function takeUpPayments(userId: string, locationId: string, till: Till): void {
  const { hydrateRecovery, giveUp } = useSplitPaymentStore.getState()
  if (hydrateRecovery(userId, locationId) && !performanceFeatures.checkoutRecovery) giveUp()
  tellUnread(till.alert)
  void tellUnseen(userId, till)
  // After the split, of which it may be a part.
  recordCutOffPayments(userId, till)
  void recordUnfinishedSplits(userId)
}
