import { confirm } from '@/components/ui/confirm'
import { mayLeaveAllForms } from '@/components/ui/form/OpenForm'
import { isDeviceOnline } from '@/services/platform/online'
import { useTeamStore } from '@/store/useTeamStore'

/** Signing in again takes the backend and the owner's password: without either, nothing more can be sold. */
export async function confirmSignOut(): Promise<boolean> {
  if (!(await mayLeaveAllForms())) return false
  if (!(await isDeviceOnline())) {
    return confirm({
      title: 'Sign out while offline?',
      message:
        'Nobody can sign in here again before the connection is back, and until then nothing can be sold.',
      confirmText: 'Sign out',
      isDestructive: true,
    })
  }
  if (useTeamStore.getState().isBusinessOwnerMode()) return true
  return confirm({
    title: 'Sign this register out?',
    message:
      "Nothing can be sold here until somebody signs in with the business's password. To end your shift, clock out instead.",
    confirmText: 'Sign out',
    isDestructive: true,
  })
}
