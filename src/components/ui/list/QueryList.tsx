import type { FlashListProps } from '@shopify/flash-list'
import {
  useDeferredValue,
  useMemo,
  useState,
  type ComponentProps,
  type ReactElement,
  type ReactNode,
} from 'react'
import { Platform, StyleSheet, View } from 'react-native'

import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { IconButton } from '@/components/ui/IconButton'
import { Column, Divider, Row as Line } from '@/components/ui/layout'
import { Notice } from '@/components/ui/Notice'
import { SPACE } from '@/constants/layout'
import { useIsOnline } from '@/hooks/useIsOnline'

import { ListCell } from './ListCell'
import { LoadFailed, type QueryState, Waiting } from './QueryView'
import { SearchBox, type SearchBoxProps } from './SearchBox'
import { WholeList } from './WholeList'

type Absence = ComponentProps<typeof EmptyState>

export interface ListSearch<Row> {
  placeholder?: string
  /** The texts of a row that the list searches. Without it, `rows` are taken as searched already. */
  textsOf?: (row: Row) => (string | null | undefined)[]
  /** For a caller that needs the typed text. */
  value?: string
  onChange?: (text: string) => void
  noMatch?: Absence
  /** What else its field does: a return key, a scanner. */
  field?: Partial<SearchBoxProps>
}

interface ListProps<Row> extends Pick<
  FlashListProps<Row>,
  'numColumns' | 'getItemType' | 'onEndReached' | 'stickyHeaderIndices'
> {
  keyOf: (row: Row) => string
  /** Rows are recycled: one keeps no state of its own. */
  renderRow: (row: Row, index: number) => ReactElement | null
  empty: Absence
  waitingText?: string
  failedTitle?: string
  retryLabel?: string
  /** The rows come from the device alone, so that none offline means none. */
  isLocal?: boolean
  search?: ListSearch<Row>
  /** Beside the search: compact buttons. */
  tools?: ReactNode
  /** Scroll with the rows. */
  header?: ReactElement | null
  footer?: ReactElement | null
  /** "rows" have lines between them, "cards" room around them. */
  look?: 'rows' | 'cards'
}

interface QueryListProps<Row> extends ListProps<Row> {
  query: QueryState<readonly Row[]>
  rows?: undefined
}

/** Where the rows are not as the query has them, or are simply there. */
interface RowListProps<Row> extends ListProps<Row> {
  query?: QueryState<unknown>
  rows: readonly Row[] | undefined
}

function matching<Row>(rows: readonly Row[], typed: string, textsOf: ListSearch<Row>['textsOf']) {
  const wanted = typed.trim().toLowerCase()
  if (!wanted || !textsOf) return rows
  return rows.filter((row) => textsOf(row).some((text) => text?.toLowerCase().includes(wanted)))
}

const Gap = () => <View style={styles.gap} />

/** A recycling list whose four states without rows never look alike: waiting, failed or offline, empty, no match. */
export function QueryList<Row>(props: QueryListProps<Row>): ReactElement
export function QueryList<Row>(props: RowListProps<Row>): ReactElement
export function QueryList<Row>({
  query,
  rows: givenRows,
  keyOf,
  renderRow,
  empty,
  waitingText,
  failedTitle,
  retryLabel,
  isLocal = !query,
  search,
  tools,
  header,
  footer,
  look = 'rows',
  ...list
}: QueryListProps<Row> | RowListProps<Row>) {
  const allRows = givenRows ?? (query?.data as readonly Row[] | undefined)
  const isOnline = useIsOnline()
  const [ownText, setOwnText] = useState('')
  const [isRefreshing, setRefreshing] = useState(false)
  const text = search?.value ?? ownText
  const searched = useDeferredValue(text)
  const textsOf = search?.textsOf
  const rows = useMemo(() => matching(allRows ?? [], searched, textsOf), [allRows, searched, textsOf])

  async function refresh() {
    setRefreshing(true)
    await Promise.resolve(query?.refetch()).finally(() => setRefreshing(false))
  }

  function absence() {
    const hasData = Array.isArray(query?.data) ? query.data.length > 0 : Boolean(allRows?.length)
    if (query?.isPending && !query.isError) return <Waiting text={waitingText} />
    if (query && !hasData && (query.isError || (!isOnline && !isLocal))) {
      return (
        <LoadFailed title={failedTitle} retryLabel={retryLabel} error={query.error} onRetry={query.refetch} />
      )
    }
    if (!searched.trim()) return <EmptyState {...empty} />
    const subtitle = `Nothing matches "${searched.trim()}".`
    return (
      <EmptyState iconName="search-outline" {...(search?.noMatch ?? { title: 'No results', subtitle })} />
    )
  }

  // A browser cannot pull a list down.
  const refreshButton = query && Platform.OS === 'web' && (
    <IconButton bare icon="refresh" tone="muted" label="Refresh" onPress={refresh} />
  )

  return (
    <View style={styles.fill}>
      {search || tools ? (
        <Line gap="sm" style={styles.bar}>
          <Column fill>
            {search && (
              <SearchBox
                placeholder={search.placeholder}
                value={text}
                onChangeText={search.onChange ?? setOwnText}
                {...search.field}
              />
            )}
          </Column>
          {tools}
          {refreshButton}
        </Line>
      ) : null}
      {query?.isError && rows.length > 0 ? (
        <View style={styles.bar}>
          <Notice tone="warning" text="Could not refresh. This is what was loaded before.">
            <Button compact variant="text" label="Try Again" onPress={query.refetch} />
          </Notice>
        </View>
      ) : null}
      <WholeList
        {...list}
        data={rows}
        keyExtractor={keyOf}
        // FlashList 2.0 may still hold a place of a longer list.
        renderItem={({ item, index }) => (item === undefined ? null : renderRow(item, index))}
        CellRendererComponent={ListCell}
        ItemSeparatorComponent={look === 'rows' ? Divider : Gap}
        ListHeaderComponent={header}
        ListEmptyComponent={absence()}
        ListFooterComponent={
          <>
            {footer}
            {refreshButton && !search && !tools ? <View style={styles.foot}>{refreshButton}</View> : null}
          </>
        }
        refreshing={isRefreshing}
        onRefresh={query && refresh}
        keyboardShouldPersistTaps="handled"
        // New rows at the top of a list must be seen, not scrolled past.
        maintainVisibleContentPosition={{ disabled: true }}
        contentContainerStyle={look === 'cards' ? styles.cards : undefined}
      />
    </View>
  )
}

const styles = StyleSheet.create({
  fill: { flex: 1 },
  bar: { paddingHorizontal: SPACE.lg, paddingVertical: SPACE.sm },
  cards: { padding: SPACE.lg },
  gap: { height: SPACE.md },
  foot: { alignItems: 'center', padding: SPACE.sm },
})
