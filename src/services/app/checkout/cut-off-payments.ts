import { performanceFeatures } from '@/services/app/performance-features'
import { recordUnfinishedSplits } from '@/services/domain/payments/unfinished-split'
import { useSplitPaymentStore } from '@/store/useSplitPaymentStore'

import { describeCutOff, findUnseen, type KeptHandOver, leaveHandOver, listCutOff } from './kept-hand-over'
import type { Till } from './pushes/paid-push'
import { createRecording, type Progress } from './recording'
import { tellUnread, tellUntilRead } from './unread-notices'

const RECORDED = ', is recorded. Do not charge it again.'

function tell({ alert }: Till, kept: KeptHandOver, { step, sale }: Progress): void {
  const [title, outcome] = sale?.payment?.isSecond
    ? ['Paid Twice', ': the customer had paid already. Give it back.']
    : ['Payment Successful', step === 'part paid' ? ', is a part of the split in progress.' : RECORDED]
  tellUntilRead(alert, title!, describeCutOff(kept) + outcome)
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
  const unseen = findUnseen()
  if (unseen) {
    tell(till, unseen, unseen.outcome ?? { step: 'recorded' })
    leaveHandOver(unseen)
  }
  // After the split, of which it may be a part.
  recordCutOffPayments(userId, till)
  void recordUnfinishedSplits(userId)
}
