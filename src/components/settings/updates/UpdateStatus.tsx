import { ActivityIndicator } from 'react-native'

import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { ProgressBar } from '@/components/ui/ProgressBar'
import { usePalette } from '@/hooks/theme/usePalette'
import { reasonOf } from '@/utils/errors'

export function Working({ text }: { text: string }) {
  return (
    <Row>
      <ActivityIndicator color={usePalette().primary} />
      <Label fill>{text}</Label>
    </Row>
  )
}

interface UpdateStatusProps {
  isChecking: boolean
  checkError: Error | null
  /** Absent when there is no update. */
  newVersion?: string
}

export function UpdateStatus({ isChecking, checkError, newVersion }: UpdateStatusProps) {
  if (isChecking) return <Working text="Checking for updates…" />
  if (checkError) {
    return (
      <Row>
        <Icon name="alert-circle-outline" tone="danger" />
        <Label role="alert" tone="danger" fill>
          {reasonOf(checkError)}
        </Label>
      </Row>
    )
  }
  if (newVersion) {
    return (
      <Row>
        <Icon name="cloud-download-outline" tone="primary" />
        <Column fill gap={0}>
          <Label kind="strong" tone="primary">
            Update Available
          </Label>
          <Label>{`Version ${newVersion} is ready to download and install.`}</Label>
        </Column>
      </Row>
    )
  }
  return (
    <Row>
      <Icon name="checkmark-circle-outline" tone="success" />
      <Label fill>Zolva is up to date.</Label>
    </Row>
  )
}

export function DownloadProgress({ fraction }: { fraction: number }) {
  const percent = Math.round(fraction * 100)
  const text = percent > 0 ? 'Downloading update…' : 'Preparing download…'
  return (
    <Column gap="sm">
      <Row>
        <Label fill>{text}</Label>
        <Label figure>{`${percent}%`}</Label>
      </Row>
      <ProgressBar label={text} share={Math.max(5, percent) / 100} />
    </Column>
  )
}
