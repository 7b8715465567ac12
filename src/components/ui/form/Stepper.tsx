import type { ReactNode } from 'react'

import { IconButton } from '@/components/ui/IconButton'
import { Column, Row } from '@/components/ui/layout'

interface StepperProps {
  /** Of what it counts: the buttons are "Decrease …" and "Increase …". */
  name: string
  onStep: (direction: -1 | 1) => void
  canDecrease?: boolean
  canIncrease?: boolean
  /** Between the buttons: the value, or its input. */
  children: ReactNode
}

export function Stepper({ name, onStep, canDecrease = true, canIncrease = true, children }: StepperProps) {
  return (
    <Row gap="xs">
      <IconButton
        icon="remove"
        label={`Decrease ${name}`}
        disabled={!canDecrease}
        onPress={() => onStep(-1)}
      />
      <Column fill gap={0}>
        {children}
      </Column>
      <IconButton icon="add" label={`Increase ${name}`} disabled={!canIncrease} onPress={() => onStep(1)} />
    </Row>
  )
}
