import type { ReactNode } from 'react'

import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Card, Row } from '@/components/ui/layout'

interface EditorCardProps {
  title: string
  /** At the right of the title. */
  hint?: string
  /** Opens what changes the card. */
  action?: { label: string; onPress: () => void }
  children: ReactNode
}

/** What a card says in plain words. */
export const CardText = ({ children }: { children: string }) => <Label tone="muted">{children}</Label>

export function EditorCard({ title, hint, action, children }: EditorCardProps) {
  return (
    <Card>
      <Row>
        <Label kind="heading" fill accessibilityRole="header">
          {title}
        </Label>
        {hint ? (
          <Label kind="caption" tone="muted" figure>
            {hint}
          </Label>
        ) : null}
        {action && (
          <Button
            compact
            variant="secondary"
            accessibilityLabel={`${action.label} ${title.toLowerCase()}`}
            {...action}
          />
        )}
      </Row>
      {children}
    </Card>
  )
}
