/*
 * Narrows a report to one team member, category or department, or leaves it at all sales. The
 * first group sets the type, and the second lists the options of that type and sets the chosen id.
 * Both report partial changes and hold no state.
 */
import { CheckRow } from '@/components/ui/form/CheckRow'
import type { Choice } from '@/components/ui/form/choice'
import { Column } from '@/components/ui/layout'
import { Notice } from '@/components/ui/Notice'
import { Section } from '@/components/ui/screen/Section'
import type { SalesScopeType } from '@/types/report'

import type { DraftProps, ScopeOptions } from './draft'

const FOCUS_TYPES: Choice<SalesScopeType>[] = [
  { value: 'all', label: 'All sales', detail: 'Every sale in this period', icon: 'receipt-outline' },
  { value: 'teamMember', label: 'Team member', detail: 'Performance by staff', icon: 'person-outline' },
  { value: 'category', label: 'Category', detail: 'Filter by menu group', icon: 'grid-outline' },
  { value: 'department', label: 'Department', detail: 'Filter by department', icon: 'business-outline' },
]

export function SalesFocusFields({ draft, onChange, options }: DraftProps & { options: ScopeOptions }) {
  const { scopeType, scopeIds } = draft
  // Follows the type, so the second group changes along with the first. An empty list gives way to
  // a notice, except for all sales, which needs no further choice.
  const choices = options[scopeType]
  // A change of id sends the whole scopeIds record, since a shallow merge would otherwise lose the
  // choices of the other types. With c1 held for category, choosing d2 under department sends
  // both.
  return (
    <Column>
      <Section rows title="Sales focus" description="Narrow results by team member, category, or department.">
        {FOCUS_TYPES.map(({ value, label, detail, icon }) => (
          <CheckRow
            key={value}
            role="radio"
            icon={icon}
            title={label}
            subtitle={detail}
            isChecked={value === scopeType}
            onPress={() => onChange({ scopeType: value })}
          />
        ))}
      </Section>
      {choices.length > 0 ? (
        <Section rows>
          {choices.map(({ id, label }) => (
            <CheckRow
              key={id}
              role="radio"
              title={label}
              isChecked={id === scopeIds[scopeType]}
              onPress={() => onChange({ scopeIds: { ...scopeIds, [scopeType]: id } })}
            />
          ))}
        </Section>
      ) : (
        scopeType !== 'all' && <Notice tone="muted" text="No options available yet." />
      )}
    </Column>
  )
}
