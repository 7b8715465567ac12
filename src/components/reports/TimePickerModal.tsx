/*
 * Picks a time of day with an hour, a minute and an AM/PM choice, and returns it on the 24-hour
 * clock. One Date holds the whole choice; hour and half are derived from it on each render, and
 * each control writes its part back. OK reports the time and then closes, while Cancel only
 * closes.
 */
import { set } from 'date-fns/set'
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { Segments } from '@/components/ui/form/Segments'
import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'
import { Page } from '@/components/ui/screen/Screen'

import { NumberChoices } from './filter/NumberChoices'

/**
 * The value is the number of hours that each half adds to the 12-hour figure.
 */
const HALVES = [
  { value: 0, label: 'AM' },
  { value: 12, label: 'PM' },
]

interface TimePickerModalProps {
  visible?: boolean
  onClose: () => void
  /** The hours go from 0 to 23. */
  onSelectTime: (hours: number, minutes: number) => void
  initialHours?: number
  initialMinutes?: number
  title?: string
}

/** A time on the 12-hour clock. What was chosen stays while it is hidden. */
export function TimePickerModal({
  visible,
  onClose,
  onSelectTime,
  initialHours = 8,
  initialMinutes = 0,
  title = 'Select time',
}: TimePickerModalProps) {
  // The initial time is read on the first render only; later changes to these props have no
  // effect. Today's date just carries the time.
  const [time, setTime] = useState(() => set(new Date(), { hours: initialHours, minutes: initialMinutes }))
  // Comes after the hook, so the state survives while nothing is drawn.
  if (!visible) return null

  // Runs from 0 to 11, with 0 shown as 12. For 15:20 the hour is 3 and the half is 12; choosing PM
  // at hour 0 gives 12, which is noon.
  const hour = time.getHours() % 12
  const half = time.getHours() - hour
  // Replaces the hour and leaves the minutes as they are. Callers pass the sum of half and hour,
  // which stays within 0 to 23.
  const setHours = (hours: number) => setTime(set(time, { hours }))
  function confirm() {
    onSelectTime(time.getHours(), time.getMinutes())
    onClose()
  }

  return (
    <CenteredModalSheet
      visible
      fitsContent
      size="compact"
      title={title}
      onClose={onClose}
      footer={
        <Row>
          <Button fill variant="secondary" label="Cancel" onPress={onClose} />
          <Button fill label="OK" onPress={confirm} />
        </Row>
      }
    >
      <Page>
        <Label kind="display" center>
          {time.toLocaleTimeString([], { hour: '2-digit', minute: '2-digit' })}
        </Label>
        <NumberChoices
          label="Hour"
          count={12}
          textOf={(value) => String(value || 12)}
          value={hour}
          onChange={(chosen) => setHours(half + chosen)}
        />
        <NumberChoices
          label="Minute"
          count={60}
          value={time.getMinutes()}
          onChange={(minutes) => setTime(set(time, { minutes }))}
        />
        <Segments choices={HALVES} value={half} onChange={(chosen) => setHours(chosen + hour)} />
      </Page>
    </CenteredModalSheet>
  )
}
