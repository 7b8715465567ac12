import { SwitchRow } from '@/components/ui/form/SwitchRow'
import { Section } from '@/components/ui/screen/Section'
import { useNotificationSettingsStore } from '@/store/useNotificationSettingsStore'

const CATEGORIES = [
  { category: 'ticket.received', title: 'Ticket received' },
  { category: 'online-order.received', title: 'Online order received' },
] as const

export function CategorySettings() {
  const { categoryPreferences, setCategoryEnabled } = useNotificationSettingsStore()
  return (
    <Section title="Notification Categories" rows>
      {CATEGORIES.map(({ category, title }) => (
        <SwitchRow
          key={category}
          title={title}
          value={categoryPreferences[category] !== false}
          onChange={(isEnabled) => setCategoryEnabled(category, isEnabled)}
        />
      ))}
    </Section>
  )
}
