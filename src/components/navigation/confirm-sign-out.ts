import { confirm } from '@/components/ui/confirm'
import { isDeviceOnline } from '@/services/platform/online'

/** A sign-in takes the backend: signed out without a network, the register sells nothing more before that is back. */
export const confirmSignOut = async (): Promise<boolean> =>
  (await isDeviceOnline()) ||
  confirm({
    title: 'Sign out while offline?',
    message:
      'Nobody can sign in here again before the connection is back, and until then nothing can be sold.',
    confirmText: 'Sign out',
    isDestructive: true,
  })
