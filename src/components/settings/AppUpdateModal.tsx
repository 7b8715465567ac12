/*
 * Offers a newer version in a dialog and shows how far its download is. It holds no state:
 * progress and visibility come from the caller, and the two buttons lead back to the caller's
 * callbacks, the install by way of `tryInstall`.
 */
import { Button } from '@/components/ui/Button'
import { DialogCard } from '@/components/ui/DialogCard'
import { Column, Row } from '@/components/ui/layout'

import { INSTALLING, tryInstall } from './updates/try-install'
import { Working } from './updates/UpdateStatus'

interface AppUpdateModalProps {
  visible: boolean
  installedVersion: string
  latestVersion: string
  isInstalling: boolean
  /** From 0 to 1. */
  downloadProgress: number
  onUpdateNow: () => Promise<void>
  /** Also the system's Back, which works during a download too. */
  onLater: () => void
}

export function AppUpdateModal({
  visible,
  installedVersion,
  latestVersion,
  isInstalling,
  downloadProgress,
  onUpdateNow,
  onLater,
}: AppUpdateModalProps) {
  // Whole percents: 0.456 shows as 46%. Below half a percent this is 0, as with 0.004, and the
  // text still says that the download is being prepared.
  const percent = Math.round(downloadProgress * 100)
  // While an install runs, both buttons get the value of `INSTALLING` itself. Otherwise they get
  // false and can be pressed.
  const disabled = isInstalling && INSTALLING
  return (
    <DialogCard
      visible={visible}
      icon={{ name: 'cloud-download-outline', tone: 'primary' }}
      title="A Zolva update is available"
      description={`Version ${latestVersion} is ready. You are currently using version ${installedVersion}.`}
      onBack={onLater}
    >
      <Column gap="lg">
        {isInstalling && (
          <Working text={percent > 0 ? `Downloading update… ${percent}%` : 'Preparing download…'} />
        )}
        <Row>
          <Button fill variant="secondary" label="Later" disabled={disabled} onPress={onLater} />
          <Button fill label="Update now" disabled={disabled} onPress={() => tryInstall(onUpdateNow)} />
        </Row>
      </Column>
    </DialogCard>
  )
}
