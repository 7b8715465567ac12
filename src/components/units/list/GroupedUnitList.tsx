import type { ComponentProps, ReactElement } from 'react'

import type { EmptyState } from '@/components/ui/EmptyState'
import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import type { QueryState } from '@/components/ui/list/QueryView'

import type { ListedUnit, UnitGroup } from './unit-groups'

interface GroupedUnitListProps<Row> {
  query?: QueryState<unknown>
  /** Searched already. */
  groups: UnitGroup<Row>[]
  search: { placeholder?: string; value: string; onChange: (text: string) => void }
  /** The button that leads on to a new unit. */
  action: ReactElement
  empty: ComponentProps<typeof EmptyState>
  renderUnit: (unit: Row) => ReactElement
}

export function GroupedUnitList<Row extends ListedUnit>({
  query,
  groups,
  search,
  action,
  empty,
  renderUnit,
}: GroupedUnitListProps<Row>) {
  return (
    <QueryList<Row | string>
      query={query}
      rows={groups.flatMap(({ category, units }) => [category, ...units])}
      keyOf={(row) => (typeof row === 'string' ? `group ${row}` : (row.id ?? row.name))}
      getItemType={(row) => typeof row}
      search={{ ...search, noMatch: empty }}
      header={<Column padding="lg">{action}</Column>}
      empty={empty}
      renderRow={(row) => (typeof row === 'string' ? <Heading category={row} /> : renderUnit(row))}
    />
  )
}

const Heading = ({ category }: { category: string }) => (
  <Column padding="lg">
    <Label accessibilityRole="header" kind="overline" tone="muted">
      {category.toUpperCase()}
    </Label>
  </Column>
)
