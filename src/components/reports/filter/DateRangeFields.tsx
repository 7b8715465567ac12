/*
 * Edits the reporting period of a filter draft: a group of presets and, for the custom one, a
 * calendar beneath. It holds no state, and a press reports just the part that changes, for the
 * owner to merge into the draft. Preset and days change separately, so choosing a preset does not
 * itself clear the days picked before.
 */
import { View } from 'react-native'

import type { Choice } from '@/components/ui/form/choice'
import { ChoiceRow } from '@/components/ui/form/ChoiceRow'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { useIsTablet } from '@/hooks/layout/useIsTablet'

import type { Draft, DraftProps } from './draft'
import { RangeCalendar } from './RangeCalendar'

/**
 * The order here is the order on screen. A value that a draft cannot hold does not compile, but a
 * preset left out of the list goes unnoticed.
 */
const PRESETS = [
  { value: 'today', label: 'Today', icon: 'today-outline' },
  { value: 'yesterday', label: 'Yesterday', icon: 'arrow-undo-outline' },
  { value: '7d', label: 'Last 7 days', icon: 'time-outline' },
  { value: 'last-month', label: 'Last month', icon: 'calendar-outline' },
  { value: '3m', label: 'Last 3 months', icon: 'albums-outline' },
  { value: 'this-year', label: 'This year', icon: 'calendar-number-outline' },
  { value: 'last-year', label: 'Last year', icon: 'archive-outline' },
  { value: 'custom', label: 'Custom range', icon: 'options-outline' },
] satisfies Choice<Draft['preset']>[]

export function DateRangeFields({ draft, onChange }: DraftProps) {
  // At 40% two choices fit in a line, as a third would need 120%, and flexGrow stretches them over
  // the rest. At 100% each has a line to itself.
  const flexBasis = useIsTablet() ? '40%' : '100%'
  // The calendar is mounted only while the preset is custom, so leaving and coming back shows the
  // month of today again.
  return (
    <>
      <Section title="Date range" description="Choose the reporting period to analyze.">
        <Row wrap gap="sm">
          {PRESETS.map(({ value: preset, label, icon }) => (
            <View key={preset} style={{ flexGrow: 1, flexBasis }}>
              <ChoiceRow
                role="radio"
                label={label}
                isChosen={preset === draft.preset}
                onPress={() => onChange({ preset })}
              >
                <Icon name={icon} tone="muted" />
                <Label kind="strong" fill>
                  {label}
                </Label>
                {preset === draft.preset && <Icon name="checkmark" tone="primary" />}
              </ChoiceRow>
            </View>
          ))}
        </Row>
      </Section>
      {draft.preset === 'custom' && (
        <Section title="Custom dates" description="Tap a start date, then an end date.">
          <RangeCalendar days={draft.days} onChange={(days) => onChange({ days })} />
        </Section>
      )}
    </>
  )
}
