import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'

export const ORDER_ACTIONS = {
  progress: 'Mark as in progress',
  ready: 'Mark as ready',
  complete: 'Mark as complete',
  print: 'Print',
} as const

export type OrderAction = keyof typeof ORDER_ACTIONS

interface ActionsModalProps {
  onSelectAction: (action: OrderAction) => void
  onClose: () => void
}

export const ActionsModal = ({ onSelectAction, onClose }: ActionsModalProps) => (
  <CenteredModalSheet visible fitsContent size="compact" title="Active actions" onClose={onClose}>
    <Page>
      <Section rows>
        {(Object.keys(ORDER_ACTIONS) as OrderAction[]).map((action) => (
          <SettingRow key={action} title={ORDER_ACTIONS[action]} onPress={() => onSelectAction(action)} />
        ))}
      </Section>
    </Page>
  </CenteredModalSheet>
)
