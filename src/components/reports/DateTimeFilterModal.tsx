/*
 * Lets the user pick days and a device scope, then opens the reports with both as route
 * parameters. The picked days and the device choice are local state, and the range is derived from
 * the days on every render. Done stays disabled, with a reason, until there is a range.
 */
import { router } from 'expo-router'
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CheckRow } from '@/components/ui/form/CheckRow'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { handleBack } from '@/services/domain/app-functions'
import type { ReportFilter } from '@/types/report'

import { type PickedDays, rangeOf } from './filter/draft'
import { RangeCalendar } from './filter/RangeCalendar'

const DEVICES = [
  { value: 'all', label: 'All Devices' },
  { value: 'thisDevice', label: 'This Device Only' },
] as const

/** Chooses days and devices, and hands them to the reports in the address. */
export function DateTimeFilterModal() {
  // Empty until the first pick, so nothing is preselected and Done can't be pressed yet.
  const [days, setDays] = useState<PickedDays>({})
  const [deviceFilter, setDeviceFilter] = useState<ReportFilter['deviceFilter']>('all')
  const range = rangeOf(days)

  function handOver() {
    // Repeats the button's condition, which also lets the type checker treat the range as present
    // below.
    if (!range) return
    // Route parameters are text, so the boolean becomes "true" or "false". A single day has equal
    // start and end dates and gives "false".
    const isRange = String(range.startDate !== range.endDate)
    // Replaces this screen instead of stacking the reports on it, so Back doesn't return to the
    // picker.
    router.replace({
      pathname: '/(auth)/(tabs)/reports',
      params: { filterApplied: 'true', isRange, ...range, isAllDay: 'true', deviceFilter },
    })
  }

  return (
    <Screen
      title="Customize Report"
      onBack={handleBack}
      actions={
        <Button
          compact
          variant="text"
          label="Done"
          disabled={!range && 'Please select a date or date range.'}
          onPress={handOver}
        />
      }
    >
      <Page>
        <RangeCalendar locksRange days={days} onChange={setDays} />
        <Section rows title="FILTER BY DEVICE">
          {DEVICES.map(({ value, label }) => (
            <CheckRow
              key={value}
              role="radio"
              title={label}
              isChecked={value === deviceFilter}
              onPress={() => setDeviceFilter(value)}
            />
          ))}
        </Section>
      </Page>
    </Screen>
  )
}
