import type { ReactNode } from 'react'
import { ActivityIndicator } from 'react-native'

import type { GlyphName } from '@/components/ui/glyph'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { StatusBadge } from '@/components/ui/StatusBadge'
import type { Check } from '@/hooks/queries/useReconciliation'
import { usePalette } from '@/hooks/theme/usePalette'
import { reasonOf } from '@/utils/errors'

const Spinner = () => <ActivityIndicator accessibilityLabel="Loading" color={usePalette().mutedText} />

function CountBadge({ status, rows, hasMore }: Check<unknown>) {
  if (status === 'loading') return <Spinner />
  if (status === 'unavailable') return <StatusBadge label="N/A" />
  if (status === 'error') return <StatusBadge label="!" tone="danger" />
  return <StatusBadge label={`${rows.length}${hasMore ? '+' : ''}`} tone={rows.length ? 'danger' : 'muted'} />
}

/** What stands in place of the rows, or below them when there are more. */
function Remark({ status, rows, hasMore, error }: Check<unknown>) {
  if (status === 'loading') return <Spinner />
  if (status === 'unavailable') return <Label tone="muted">Not available yet.</Label>
  if (status === 'error')
    return (
      <Label fill tone="danger">
        Couldn’t load: {reasonOf(error, 'unknown error')}
      </Label>
    )
  if (hasMore) return <Label tone="muted">+ more — showing the first {rows.length}.</Label>
  return (
    <>
      <Icon name="checkmark-circle" tone="success" />
      <Label tone="success">All clear</Label>
    </>
  )
}

interface CheckSectionProps<Found> {
  icon: GlyphName
  title: string
  subtitle: string
  check: Check<Found>
  renderRow: (row: Found) => ReactNode
}

export function CheckSection<Found>({ check, renderRow, ...heading }: CheckSectionProps<Found>) {
  return (
    <Section rows>
      <SettingRow {...heading} trailing={<CountBadge {...check} />} />
      {check.rows.map(renderRow)}
      {(check.rows.length === 0 || check.hasMore) && (
        <Row gap="sm" padding="lg">
          <Remark {...check} />
        </Row>
      )}
    </Section>
  )
}
