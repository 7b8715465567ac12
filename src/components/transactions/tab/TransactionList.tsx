import { Label } from '@/components/ui/Label'
import { Column } from '@/components/ui/layout'
import { QueryList } from '@/components/ui/list/QueryList'
import { Waiting } from '@/components/ui/list/QueryView'
import { Notice } from '@/components/ui/Notice'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import type { useTransactions } from '@/hooks/queries/useTransactions'
import { usePalette } from '@/hooks/theme/usePalette'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { useToday } from '@/hooks/useNow'
import { saleKeyOf } from '@/services/domain/transactions/history'
import type { TransactionRecord } from '@/types/transaction'

import { toDaySections } from './day-sections'
import { TransactionListItem } from './TransactionListItem'

const EMPTY = {
  iconName: 'receipt-outline',
  title: 'No Transactions',
  subtitle: 'Start by making your first sale to see transaction history here.',
} as const

const NONE_PENDING = {
  iconName: 'cloud-offline-outline',
  title: 'You are offline',
  subtitle: 'No sale is pending on this device. Connect to the network to see the history.',
} as const

const ONLY_PENDING = 'You are offline. Only the sales that are pending on this device are listed.'

interface TransactionListProps {
  history: ReturnType<typeof useTransactions>
  records: TransactionRecord[]
  selected: TransactionRecord | null
  onSelect: (record: TransactionRecord) => void
}

export function TransactionList({ history, records, selected, onSelect }: TransactionListProps) {
  const { isLoading, isLoadingMore, error, hasMore, online, loadMore, refresh } = history
  const formatPrice = useCurrencyFormatter()
  const { modalMutedSurface } = usePalette()
  const today = useToday()
  const hasRecords = records.length > 0
  return (
    <>
      <ScreenHeader title="Transactions" />
      {!online && hasRecords && (
        <Column padding="sm">
          <Notice tone="warning" icon="cloud-offline-outline" text={ONLY_PENDING} />
        </Column>
      )}
      <QueryList
        isLocal
        query={{ data: records, isPending: isLoading, isError: error !== null, error, refetch: refresh }}
        rows={toDaySections(records, today)}
        keyOf={(row) => (row.type === 'header' ? row.title : saleKeyOf(row.data))}
        getItemType={(row) => row.type}
        renderRow={(row) =>
          row.type === 'header' ? (
            <Column padding="md" style={{ backgroundColor: modalMutedSurface }}>
              <Label accessibilityRole="header" kind="overline" tone="muted">
                {row.title}
              </Label>
            </Column>
          ) : (
            <TransactionListItem
              item={row.data}
              isSelected={row.data === selected}
              onPress={onSelect}
              formatPrice={formatPrice}
            />
          )
        }
        waitingText="Loading Transactions"
        empty={online ? EMPTY : NONE_PENDING}
        footer={
          hasRecords && (isLoading || isLoadingMore) ? <Waiting text="Loading more transactions..." /> : null
        }
        onEndReached={() => hasMore && !isLoadingMore && void loadMore()}
      />
    </>
  )
}
