import { Chips } from '@/components/ui/Chips'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'

import { twoDigits } from './draft'

interface NumberChoicesProps {
  label: string
  /** From 0 up to one less than this. */
  count: number
  textOf?: (value: number) => string
  value: number
  onChange: (value: number) => void
}

/** The hours or the minutes of a time, in a line that scrolls sideways. */
export function NumberChoices({ label, count, textOf = twoDigits, ...chosen }: NumberChoicesProps) {
  return (
    <Column gap="xs" role="group" aria-label={label}>
      <Label kind="overline" tone="muted" style={{ textTransform: 'uppercase' }}>
        {label}
      </Label>
      <Chips
        {...chosen}
        choices={Array.from({ length: count }, (_, value) => ({ value, label: textOf(value) }))}
      />
    </Column>
  )
}
