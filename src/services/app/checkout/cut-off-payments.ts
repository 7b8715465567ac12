import { performanceFeatures } from '@/services/app/performance-features'
import { findDevicePayment } from '@/services/domain/payments/stored-payments'
import { recordUnfinishedSplits } from '@/services/domain/payments/unfinished-split'
import { tellUnread, tellUntilRead } from '@/services/platform/unread-notices'
import { giveUpSplits, useSplitPaymentStore } from '@/store/useSplitPaymentStore'

import type { Till } from './phone-requests/paid-request'
import type { Progress } from './progress'
import { createRecording } from './recording'
import {
  findUnseen,
  leaveHandOver,
  listCutOff,
  noticeOfHandOver,
  type StoredHandOver,
} from './stored-hand-over'

const RECORDED = 'is recorded. Do not charge it again.'

async function tell({ alert }: Till, handOver: StoredHandOver, { step, sale }: Progress): Promise<void> {
  const [title, outcome] = sale?.payment?.isSecond
    ? ['Paid Twice', 'was paid already. Give it back.']
    : ['Payment Successful', step === 'part paid' ? 'is a part of the split in progress.' : RECORDED]
  tellUntilRead(alert, ...(await noticeOfHandOver(handOver, title!, outcome!)))
}

/** For a payment that was recorded, but the app ended while its success screen was open. */
async function tellUnseen(userId: string, till: Till): Promise<void> {
  const unseen = findUnseen()
  if (!unseen) return
  leaveHandOver(unseen)
  const { params, outcome = { step: 'recorded' } } = unseen
  const { isSecond, reference = params.reference } = outcome.sale?.payment ?? {}
  const payment = reference ? await findDevicePayment(userId, { reference }).catch(() => null) : null
  // If its ticket turned out to be paid twice, another notice says so.
  if (isSecond || payment?.payment_status !== 'Paid Twice') await tell(till, unseen, outcome)
}

/** For a payment that was taken, but the app ended before it was recorded. Settles once the cashier knows the outcome. */
const recordCutOff = (handOver: StoredHandOver, till: Till) =>
  new Promise<void>((resolve) => {
    const { progress, takeUp } = createRecording(handOver, {
      ...till,
      router: { dismissTo: () => undefined },
    })
    const stop = progress.subscribe((reached) => {
      if (reached.step === 'recording' || reached.step === 'failed') return
      stop()
      leaveHandOver(handOver)
      resolve(tell(till, handOver, reached))
    })
    // If it is refused, the cashier has been asked about it by then.
    void takeUp().then(resolve)
  })

/** Finishes the payments that an earlier run has taken and not recorded. Call it once, when the register is open. */
export function takeUpPayments(userId: string, locationId: string, till: Till): void {
  const { hydrateRecovery, takeRestored } = useSplitPaymentStore.getState()
  if (hydrateRecovery(userId, locationId) && !performanceFeatures.checkoutRecovery) giveUpSplits()
  const isRestored = takeRestored()
  tellUnread(till.alert)
  // After the split is restored: the payment may be a part of it.
  const told = [
    tellUnseen(userId, till),
    ...listCutOff(userId).map((handOver) => recordCutOff(handOver, till)),
  ]
  // The alerts come first: the payment sheet of the next part would cover them.
  void Promise.allSettled(told).then(() =>
    useSplitPaymentStore.setState(({ isActive }) => ({ isRestored: isRestored && isActive })),
  )
  void recordUnfinishedSplits(userId)
}
