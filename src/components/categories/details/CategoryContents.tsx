/*
 * Feeds one virtual list with the subcategories and items of a category, filtered by the search
 * text in the app store. The text passes through a deferred value into `listLines`, and each
 * resulting line is drawn by `DetailsLine` with the callbacks handed down unchanged.
 */
import { useDeferredValue, useMemo } from 'react'

import { QueryList } from '@/components/ui/list/QueryList'
import type { QueryState } from '@/components/ui/list/QueryView'
import type { CategoryDetails } from '@/services/domain/pos-service/categories'
import { useFilters, useSetSearchQuery } from '@/store/useAppStore'

import { DetailsLine, type LineProps } from './DetailsLine'
import { listLines } from './lines'

/**
 * Kept outside the component so that its identity is stable; a new object at each render would
 * make the memo below rebuild the lines.
 */
const NOTHING = { subcategories: [], items: [] }

/** The subcategories and items of a category. Without a query it is empty. */
export function CategoryContents({ query, ...line }: LineProps & { query?: QueryState<CategoryDetails> }) {
  const { kind } = line
  const { searchQuery } = useFilters()
  const setSearchQuery = useSetSearchQuery()
  // The search field shows the newest text while the filtering may lag behind it, which keeps
  // typing responsive in a long list.
  const searched = useDeferredValue(searchQuery)
  // A query that is still loading gives undefined, and so no lines at all, unlike a missing query,
  // which gives the "no items" line.
  const details = query ? query.data : NOTHING
  const lines = useMemo(() => details && listLines(details, searched, kind), [details, searched, kind])
  const search = {
    placeholder: 'Search items in this category',
    value: searchQuery,
    onChange: setSearchQuery,
  }
  return (
    <QueryList
      query={query}
      rows={lines}
      keyOf={({ id }) => id}
      getItemType={({ type }) => type}
      search={kind === 'route' ? undefined : search}
      waitingText={`Loading ${kind === 'route' ? 'category' : kind} details...`}
      retryLabel="Retry"
      empty={{ title: 'Category not found' }}
      renderRow={(row) => <DetailsLine {...line} line={row} />}
    />
  )
}
