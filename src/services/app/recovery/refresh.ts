import { runServerVerification } from '@/services/app/pos-policy-service/checks'
import { refreshStartupData } from '@/services/app/startup/preload'
import { mayBeOnline } from '@/services/platform/online'
import { usePosRuntimePolicyStore } from '@/store/usePosRuntimePolicyStore'
import type { RefreshPlanSource } from '@/types/recovery'

import { refreshBusiness } from './business'
import { runAppRefreshPlan } from './refresh-plan'

// The two steps that bring a running register up to date

/** False when it failed. */
export async function refreshData(source: RefreshPlanSource, userId: string): Promise<boolean> {
  // Not awaited: the policy check that follows, and so the next sale, must not wait for it.
  void refreshBusiness(userId)
  const refreshCatalog = () => refreshStartupData({ userId, report: () => undefined })
  return (await runAppRefreshPlan({ source, userId, refreshData: refreshCatalog })).success
}

/** True also where the policy is off. Asks the device whether it is online: the screens hear of that only later. */
export async function verifyPolicy(userId: string): Promise<boolean> {
  const verification = await runServerVerification({ userId, isOnline: await mayBeOnline() })
  return verification !== null || !usePosRuntimePolicyStore.getState().policy.enabled
}
