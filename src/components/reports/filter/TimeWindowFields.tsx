/*
 * Edits the time window of a filter draft: a switch for all day and, while it is off, a start and
 * an end row that unfold into hours and minutes. Each tap on a number goes straight to the draft,
 * so Done has nothing to save and just folds the list. Only the question of which row is open is
 * kept here.
 */
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { SwitchRow } from '@/components/ui/form/SwitchRow'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'

import { type DraftProps, type TimeOfDay, timeText } from './draft'
import { NumberChoices } from './NumberChoices'

/**
 * The edges double as keys of the draft, both for reading a time and for naming the part that
 * changes.
 */
const EDGES = [
  { edge: 'start', title: 'Start time' },
  { edge: 'end', title: 'End time' },
] as const

interface TimeListProps {
  title: string
  time: TimeOfDay
  onChange: (time: TimeOfDay) => void
  onDone: () => void
}

function TimeList({ title, time, onChange, onDone }: TimeListProps) {
  // Each list replaces one part and copies the other, so minute 30 chosen at 08:00 gives 08:30.
  // The counts are one above the highest value, 23 and 59.
  return (
    <Column padding="lg">
      <Row>
        <Label tone="muted">{title}</Label>
        <Label kind="title" fill>
          {timeText(time)}
        </Label>
        <Button compact variant="text" label="Done" onPress={onDone} />
      </Row>
      <NumberChoices
        label="Hour (00-23)"
        count={24}
        value={time.hours}
        onChange={(hours) => onChange({ ...time, hours })}
      />
      <NumberChoices
        label="Minute"
        count={60}
        value={time.minutes}
        onChange={(minutes) => onChange({ ...time, minutes })}
      />
    </Column>
  )
}

export function TimeWindowFields({ draft, onChange }: DraftProps) {
  // One value serves both rows, so opening one folds the other, and null means that both are
  // folded.
  const [open, setOpen] = useState<'start' | 'end' | null>(null)
  // Folding first keeps a list from reappearing open when all day is switched on and off again.
  // The draft's start and end are not part of the change.
  function setAllDay(isAllDay: boolean) {
    setOpen(null)
    onChange({ isAllDay })
  }
  return (
    <Section rows title="Time window" description="Use all day or specify a precise operating window.">
      <SwitchRow title="All day" value={draft.isAllDay} onChange={setAllDay} />
      {!draft.isAllDay &&
        EDGES.map(({ edge, title }) => (
          <Column key={edge} gap={0}>
            <SettingRow
              title={title}
              value={timeText(draft[edge])}
              aria-expanded={open === edge}
              trailing={<Icon name={open === edge ? 'chevron-up' : 'chevron-down'} tone="muted" />}
              onPress={() => setOpen(open === edge ? null : edge)}
            />
            {open === edge && (
              <TimeList
                title={title}
                time={draft[edge]}
                onChange={(time) => onChange({ [edge]: time })}
                onDone={() => setOpen(null)}
              />
            )}
          </Column>
        ))}
    </Section>
  )
}
