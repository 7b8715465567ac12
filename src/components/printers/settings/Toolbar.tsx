/*
 * Draws a search box with an add button, in one row on tablets and stacked otherwise, and supplies
 * the matching name filter. The search text belongs to the caller.
 */
import { Button } from '@/components/ui/Button'
import { Column, Row } from '@/components/ui/layout'
import { SearchBox } from '@/components/ui/list/SearchBox'
import { useIsTablet } from '@/hooks/layout/useIsTablet'

export interface Search {
  search: string
  onSearch: (text: string) => void
}

/**
 * Case is ignored and a match may sit anywhere: 'bar' finds 'Olive Bar'. An empty search keeps
 * every row.
 */
export const namedLike = <Named extends { name: string }>(all: Named[], search: string) =>
  all.filter(({ name }) => name.toLowerCase().includes(search.toLowerCase()))

interface ToolbarProps extends Search {
  placeholder: string
  addLabel: string
  onAdd: () => void
}

export function Toolbar({ search, onSearch, placeholder, addLabel, onAdd }: ToolbarProps) {
  const isTablet = useIsTablet()
  const Line = isTablet ? Row : Column
  return (
    <Line gap="sm">
      <Column fill={isTablet}>
        <SearchBox placeholder={placeholder} value={search} onChangeText={onSearch} />
      </Column>
      <Button compact icon="add" label={addLabel} onPress={onAdd} />
    </Line>
  )
}
