import type { ReactNode } from 'react'
import { Platform } from 'react-native'

import { Chips } from '@/components/ui/Chips'
import { IconButton } from '@/components/ui/IconButton'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { SPACE } from '@/constants/layout'
import { REPORT_PRESETS } from '@/services/domain/reports/presets'
import type { ReportFilter, ReportPreset } from '@/types/report'

function subtitleOf({ deviceFilter, salesScopeType, salesScopeLabel }: ReportFilter): string {
  const devices = deviceFilter === 'all' ? 'All Devices' : 'This Device'
  return salesScopeType !== 'all' && salesScopeLabel ? `${devices}, ${salesScopeLabel}` : devices
}

interface PeriodBarProps {
  filter: ReportFilter
  locationName?: string
  isUpdating: boolean
  onPreset: (preset: ReportPreset) => void
  onRefresh: () => unknown
  /** Between the period and the presets. */
  children?: ReactNode
}

/** What the report is of, and the quick ways to another period. */
export function PeriodBar({
  filter,
  locationName,
  isUpdating,
  onPreset,
  onRefresh,
  children,
}: PeriodBarProps) {
  return (
    <Column gap="sm" style={{ paddingHorizontal: SPACE.lg, paddingVertical: SPACE.sm }}>
      <Row>
        <Column fill gap={0}>
          <Label accessibilityRole="header" kind="heading" tone="primary">
            {filter.value}
          </Label>
          <Label kind="caption" tone="muted" numberOfLines={1}>
            {[locationName, subtitleOf(filter)].filter(Boolean).join(', ')}
          </Label>
        </Column>
        {/* A browser cannot pull the report down. */}
        {Platform.OS === 'web' && (
          <IconButton bare icon="refresh" tone="muted" label="Refresh" onPress={onRefresh} />
        )}
      </Row>
      {children}
      <Chips
        choices={REPORT_PRESETS.map((preset) => ({ ...preset, disabled: isUpdating }))}
        value={REPORT_PRESETS.find(({ label }) => label === filter.value)?.value}
        onChange={onPreset}
      />
    </Column>
  )
}
