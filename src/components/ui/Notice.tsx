import type { ReactNode } from 'react'

import { RADIUS } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'

import type { GlyphName } from './glyph'
import { Icon } from './Icon'
import { colorOf, Label, type Tone } from './Label'
import { Row } from './layout'

interface NoticeProps {
  text: string
  tone?: Tone
  icon?: GlyphName
  /** At its right: a button. */
  children?: ReactNode
}

/** Something to know that stays on the screen: a hint, a warning, why a save failed. */
export function Notice({ text, tone = 'primary', icon, children }: NoticeProps) {
  const backgroundColor = `${colorOf(tone, usePalette())}1a`
  const isAlarming = tone === 'danger' || tone === 'warning'
  return (
    <Row padding="md" gap="sm" style={{ backgroundColor, borderRadius: RADIUS.md }}>
      <Icon name={icon ?? (isAlarming ? 'alert-circle-outline' : 'information-circle-outline')} tone={tone} />
      <Label kind="caption" fill role={tone === 'danger' ? 'alert' : undefined}>
        {text}
      </Label>
      {children}
    </Row>
  )
}
