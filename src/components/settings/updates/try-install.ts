import { confirm } from '@/components/ui/confirm'
import { openInstallPermissionSettings } from '@/services/app/app-update'
import { messageOf } from '@/utils/errors'

/** Why a button is off meanwhile. */
export const INSTALLING = 'The update is being downloaded.'

/** Says why an install failed, and offers the setting without which Android refuses it. */
export async function tryInstall(install: () => Promise<void>): Promise<void> {
  try {
    await install()
  } catch (error) {
    const question = {
      title: 'Unable to open installer',
      message: messageOf(error),
      confirmText: 'Open settings',
    }
    if (!(await confirm(question))) return
    await openInstallPermissionSettings().catch((failure: unknown) =>
      console.warn('[AppUpdate] The setting did not open:', failure),
    )
  }
}
