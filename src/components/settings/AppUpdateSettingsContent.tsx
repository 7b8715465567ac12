/*
 * Shows the installed and the published version, the state of the check, and buttons to check and
 * to install. All of its data comes from `useAppUpdate`, and an install goes through `tryInstall`,
 * as in the update dialog. Where updates are unavailable, only the installed version and the
 * reason remain.
 */
import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Card, Column, Row } from '@/components/ui/layout'
import { Notice } from '@/components/ui/Notice'
import { useAppUpdate } from '@/hooks/queries/useAppUpdate'
import { updatesUnavailableReason } from '@/services/app/app-update'

import { INSTALLING, tryInstall } from './updates/try-install'
import { DownloadProgress, UpdateStatus } from './updates/UpdateStatus'

/** A column without padding, for a `Page`. */
export function AppUpdateSettingsContent() {
  // Has to stay above the early return below, since hooks must run in the same order on each
  // render.
  const update = useAppUpdate(true)
  const { latestRelease, isUpdateAvailable, isChecking, isInstalling } = update
  // Built once because both layouts show it.
  const installed = <Version title="Installed version" version={update.installedVersion} />

  // A reason, when there is one, replaces the whole offer, so neither button can be reached.
  if (updatesUnavailableReason) {
    return (
      <Column gap="lg">
        <Card>
          <Row>{installed}</Row>
        </Card>
        <Notice text={updatesUnavailableReason} />
      </Column>
    )
  }
  // A published version can be shown without being offered: `newVersion` and the install button
  // depend on `isUpdateAvailable`, not on a release being known. During an install the check
  // button is governed by `INSTALLING`, and at other times by a check that is still running.
  return (
    <Column gap="lg">
      <Card>
        <Row>
          {installed}
          <Version title="Published version" version={latestRelease?.version ?? 'Not available'} />
        </Row>
      </Card>
      <Card>
        <UpdateStatus
          isChecking={isChecking}
          checkError={update.checkError}
          newVersion={isUpdateAvailable ? latestRelease?.version : undefined}
        />
        {isInstalling && <DownloadProgress fraction={update.downloadProgress} />}
      </Card>
      {isUpdateAvailable && (
        <Button
          label="Update now"
          icon="download-outline"
          disabled={isInstalling && INSTALLING}
          onPress={() => tryInstall(update.installUpdate)}
        />
      )}
      <Button
        label="Check for updates"
        variant="secondary"
        icon="refresh"
        disabled={isInstalling ? INSTALLING : isChecking}
        onPress={() => void update.checkForUpdate()}
      />
      <Label kind="caption" tone="muted">
        Android may request permission to install apps from Zolva. Downloaded updates are verified against
        your installed app signature.
      </Label>
    </Column>
  )
}

/**
 * May stand below its use, because the component reads it only when it renders, after the whole
 * module has been evaluated.
 */
const Version = ({ title, version }: { title: string; version: string }) => (
  <Column fill gap="xs">
    <Label kind="overline" tone="muted" style={{ textTransform: 'uppercase' }}>
      {title}
    </Label>
    <Label kind="heading">{version}</Label>
  </Column>
)
