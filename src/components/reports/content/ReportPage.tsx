import { FlashList } from '@shopify/flash-list'
import type { ReactNode } from 'react'
import { StyleSheet } from 'react-native'

import { Column } from '@/components/ui/layout'
import { ListCell } from '@/components/ui/list/ListCell'
import { SPACE } from '@/constants/layout'

import { type Table, TableFoot, TableHead, TableLine } from './ReportTable'

export interface PageFrame {
  /** Above everything else. */
  notices?: ReactNode
  onRefresh: () => unknown
}

interface ReportPageProps extends PageFrame {
  children?: ReactNode
  /** It follows the children, and may have a row for every variation in the catalog. */
  longTable?: Table
  footer?: ReactNode
}

/** What scrolls in a report. A pull reloads it, and a spinner then takes its place. */
export function ReportPage({ notices, onRefresh, children, longTable, footer }: ReportPageProps) {
  return (
    <FlashList
      keyboardShouldPersistTaps="handled"
      data={longTable?.rows ?? []}
      CellRendererComponent={ListCell}
      renderItem={({ item }) => <TableLine {...item} />}
      ListHeaderComponent={
        <Column gap="xl">
          {notices}
          {children}
          {longTable && <TableHead {...longTable} />}
        </Column>
      }
      ListFooterComponent={
        <Column gap="xl">
          {longTable && <TableFoot />}
          {footer}
        </Column>
      }
      refreshing={false}
      onRefresh={onRefresh}
      maintainVisibleContentPosition={{ disabled: true }}
      contentContainerStyle={styles.page}
    />
  )
}

const styles = StyleSheet.create({ page: { padding: SPACE.lg, paddingBottom: SPACE.xxl } })
