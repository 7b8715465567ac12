import type { Control } from 'react-hook-form'

import { SwitchField } from '@/components/ui/form/SwitchRow'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { Section } from '@/components/ui/screen/Section'
import { PERMISSION_RESOURCES } from '@/services/domain/team-permissions'

import type { RoleFormValues } from './values'

const ACTION_ROWS = [
  ['create', 'read'],
  ['update', 'delete'],
] as const

const POS_ACTIONS = [
  ['complete_ticket', 'Complete tickets'],
  ['charge_cart', 'Charge cart items'],
  ['void_ticket', 'Void tickets'],
] as const

export function PermissionMatrix({ control }: { control: Control<RoleFormValues> }) {
  return (
    <Section title="Permissions">
      {PERMISSION_RESOURCES.map((resource) => (
        <Column key={resource} gap="xs">
          <Label accessibilityRole="header" kind="overline" tone="muted">
            {resource.toUpperCase()}
          </Label>
          <Section rows>
            {ACTION_ROWS.map((actions) => (
              <Row key={actions[0]} gap={0}>
                {actions.map((action) => (
                  <Column key={action} fill>
                    <SwitchField
                      control={control}
                      name={`permissions.${resource}.${action}`}
                      title={action.charAt(0).toUpperCase()}
                      subtitle={action}
                      accessibilityLabel={`${resource.toUpperCase()} ${action}`}
                    />
                  </Column>
                ))}
              </Row>
            ))}
            {resource === 'pos' &&
              POS_ACTIONS.map(([action, title]) => (
                <SwitchField
                  key={action}
                  control={control}
                  name={`permissions.pos.${action}`}
                  title={title}
                />
              ))}
          </Section>
        </Column>
      ))}
    </Section>
  )
}
