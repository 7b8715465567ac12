import {
  askForNotificationPermission,
  getNotificationPermission,
} from '@/services/platform/device/notifications'
import { createSingleFlight } from '@/utils/single-flight'

const asking = createSingleFlight<boolean>()
let wasGranted = false

/** Whether notifications may be shown. It asks the user where it may: once, however many wait for the answer. */
export async function ensurePermission(): Promise<boolean> {
  if (wasGranted) return true
  return asking.run(async () => {
    const { granted, canAskAgain } = await getNotificationPermission()
    wasGranted = granted || (canAskAgain && (await askForNotificationPermission()).granted)
    return wasGranted
  })
}
