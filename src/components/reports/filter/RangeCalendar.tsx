/*
 * Draws one month as weeks from Monday to Sunday, in which taps pick a first and a last day. The
 * picked days belong to the caller, and only the month on show is local state. A tap runs from Day
 * through withTappedDay, which works out the next range from the current one, to onChange. Turning
 * the month leaves the days alone, so a range may begin in one month and end in another.
 */
import { addDays } from 'date-fns/addDays'
import { addMonths } from 'date-fns/addMonths'
import { eachWeekOfInterval } from 'date-fns/eachWeekOfInterval'
import { endOfMonth } from 'date-fns/endOfMonth'
import { format } from 'date-fns/format'
import { isSameDay } from 'date-fns/isSameDay'
import { isSameMonth } from 'date-fns/isSameMonth'
import { startOfMonth } from 'date-fns/startOfMonth'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'

import { IconButton } from '@/components/ui/IconButton'
import { Label } from '@/components/ui/Label'
import { Card, Row } from '@/components/ui/layout'
import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { RADIUS, TOUCH_SIZE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { useToday } from '@/hooks/useNow'
import { toDayText } from '@/services/domain/reports/presets'

import { type PickedDays, withTappedDay } from './draft'

const WEEKDAYS = ['Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat', 'Sun']

/**
 * Weeks are whole, so the outer ones can reach into the neighbouring months, whose days the grid
 * leaves blank. April 2026 begins on a Wednesday, so its first week runs from March 30 to April 5.
 * WEEKDAYS must start with Monday to agree with weekStartsOn.
 */
const weeksOf = (month: Date): Date[][] =>
  eachWeekOfInterval({ start: startOfMonth(month), end: endOfMonth(month) }, { weekStartsOn: 1 }).map(
    (monday) => WEEKDAYS.map((_, offset) => addDays(monday, offset)),
  )

interface RangeCalendarProps {
  days: PickedDays
  onChange: (days: PickedDays) => void
  /** The days inside a range take no taps. */
  locksRange?: boolean
}

function Day({
  date,
  isToday,
  days,
  onChange,
  locksRange,
}: RangeCalendarProps & { date: Date; isToday: boolean }) {
  const { primary } = usePalette()
  const day = toDayText(date)
  // A range without an end closes on its start, so a single picked day counts as both edges and
  // gets all four corners rounded.
  const { start = '', end = start } = days
  const isEdge = day === start || day === end
  // Both edges are left out: from the 5th to the 8th, only the 6th and 7th are inside.
  const isInside = day > start && day < end
  // On the tinted part of a range today gives up its primary tone and is marked by its strong text
  // alone.
  const plainTone = isToday && !isInside ? 'primary' : 'plain'
  // The tint adds 40 to the primary colour as hexadecimal opacity, about a quarter, which needs a
  // colour in the six-digit form.
  return (
    <PressableOpacity
      accessibilityLabel={format(date, 'MMMM d, yyyy')}
      aria-selected={isEdge || isInside}
      disabled={locksRange && isInside}
      onPress={() => onChange(withTappedDay(days, day))}
      style={[
        styles.day,
        isInside && { backgroundColor: `${primary}40` },
        isEdge && { backgroundColor: primary },
        day === start && styles.start,
        day === end && styles.end,
      ]}
    >
      <Label center kind={isEdge || isToday ? 'strong' : 'body'} tone={isEdge ? 'onPrimary' : plainTone}>
        {date.getDate()}
      </Label>
    </PressableOpacity>
  )
}

/** One month at a time, in which taps choose a range of days. */
export function RangeCalendar(range: RangeCalendarProps) {
  const today = useToday()
  // Read on the first render only: when the day changes later, the mark of today moves but the
  // month on show stays.
  const [month, setMonth] = useState(() => new Date(today))
  // From January 31 a step forward gives the last day of February, so no short month is skipped.
  const turn = (months: number) => setMonth((shown) => addMonths(shown, months))
  return (
    <Card gap="xs" padding="sm">
      <Row>
        <IconButton bare icon="chevron-back" label="Previous month" onPress={() => turn(-1)} />
        <Label kind="heading" fill center>
          {format(month, 'MMMM yyyy')}
        </Label>
        <IconButton bare icon="chevron-forward" label="Next month" onPress={() => turn(1)} />
      </Row>
      <Row gap={0}>
        {WEEKDAYS.map((name) => (
          <Label key={name} kind="caption" tone="muted" fill center>
            {name}
          </Label>
        ))}
      </Row>
      {weeksOf(month).map((week, row) => (
        <Row key={row} gap={0}>
          {week.map((date) => (
            <View key={date.getTime()} style={styles.cell}>
              {isSameMonth(date, month) && <Day {...range} date={date} isToday={isSameDay(date, today)} />}
            </View>
          ))}
        </Row>
      ))}
    </Card>
  )
}

const styles = StyleSheet.create({
  cell: { flex: 1 },
  day: { height: TOUCH_SIZE, justifyContent: 'center' },
  start: { borderTopLeftRadius: RADIUS.md, borderBottomLeftRadius: RADIUS.md },
  end: { borderTopRightRadius: RADIUS.md, borderBottomRightRadius: RADIUS.md },
})
