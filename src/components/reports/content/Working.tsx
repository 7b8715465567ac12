/*
 * Shows that work is going on, with a spinner, an optional title and text, and a bar with counts
 * once there is progress to tell.
 */
import { ActivityIndicator } from 'react-native'

import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { ProgressBar } from '@/components/ui/ProgressBar'
import { usePalette } from '@/hooks/theme/usePalette'
import type { ReadProgress } from '@/services/domain/reports/sales-window'

interface WorkingProps {
  title?: string
  text?: string
  /**
   * Null leaves out both the bar and the counts. Otherwise the bar gets loaded divided by total,
   * so 250 of 1000 is a share of 0.25, and total must be above 0. The counts are grouped by the
   * device's locale.
   */
  progress: ReadProgress | null
}

/** A spinner, and how far the reading of a long period has come. */
export function Working({ title, text, progress }: WorkingProps) {
  const { primary } = usePalette()
  const caption = { kind: 'caption', tone: 'muted', center: true } as const
  return (
    <Column gap="sm" padding="lg">
      <ActivityIndicator accessibilityLabel="Loading" color={primary} />
      {title ? (
        <Label kind="strong" center>
          {title}
        </Label>
      ) : null}
      {text ? <Label {...caption}>{text}</Label> : null}
      {progress && (
        <>
          <ProgressBar label="Sales read" share={progress.loaded / progress.total} />
          <Label {...caption}>
            {`${progress.loaded.toLocaleString()} of ${progress.total.toLocaleString()} sales read`}
          </Label>
        </>
      )}
    </Column>
  )
}
