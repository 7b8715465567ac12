import { format } from 'date-fns/format'
import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { DialogCard } from '@/components/ui/DialogCard'
import { TextField } from '@/components/ui/form/TextField'
import { Column, Row } from '@/components/ui/layout'

import { type Bounds, findRefusal, type MomentPart, TYPED_PATTERNS, withTypedPart } from './moments'

const TEXTS = {
  date: { title: 'Enter Date', description: 'Please enter the date (YYYY-MM-DD):' },
  time: { title: 'Enter Time', description: 'Please enter the time (HH:MM):' },
}

interface TypedMomentPromptProps {
  mode: MomentPart
  value: Date
  bounds: Bounds
  onPick: (moment: Date) => void
  onClose: () => void
}

/** In place of a calendar or clock that could not be loaded. */
export function TypedMomentPrompt({ mode, value, bounds, onPick, onClose }: TypedMomentPromptProps) {
  const [text, setText] = useState(format(value, TYPED_PATTERNS[mode]))
  const [error, setError] = useState<string>()

  function accept() {
    const moment = withTypedPart(value, mode, text)
    if (!moment) return setError(`This is not a valid ${mode}.`)
    const refusal = findRefusal(moment, bounds)
    if (refusal) return setError(refusal)
    onPick(moment)
    onClose()
  }

  return (
    <DialogCard visible {...TEXTS[mode]} onBack={onClose}>
      <Column>
        <TextField
          autoFocus
          accessibilityLabel={TEXTS[mode].description}
          value={text}
          error={error}
          onChangeText={setText}
        />
        <Row>
          <Button fill variant="secondary" label="Cancel" onPress={onClose} />
          <Button fill label="OK" onPress={accept} />
        </Row>
      </Column>
    </DialogCard>
  )
}
