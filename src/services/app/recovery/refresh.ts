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
  // Beside the plan: the verification that follows it, and with that the next sale, need not wait for this.
  void refreshBusiness(userId)
  const refreshCatalog = () => refreshStartupData({ userId, report: () => undefined })
  return (await runAppRefreshPlan({ source, userId, refreshData: refreshCatalog })).success
}

/** True also where the policy is off. Asks the device for the network: the screens hear of its return later. */
export async function verifyPolicy(userId: string): Promise<boolean> {
  const verification = await runServerVerification({ userId, isOnline: await mayBeOnline() })
  return verification !== null || !usePosRuntimePolicyStore.getState().policy.enabled
}
