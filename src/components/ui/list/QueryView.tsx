import type { ReactNode } from 'react'
import { ActivityIndicator, StyleSheet, View } from 'react-native'

import { EmptyState } from '@/components/ui/EmptyState'
import { Label } from '@/components/ui/Label'
import { SPACE } from '@/constants/layout'
import { usePalette } from '@/hooks/theme/usePalette'
import { useIsOnline } from '@/hooks/useIsOnline'
import { reasonOf } from '@/utils/errors'

/** As much of a query as the kit looks at. */
export interface QueryState<Data> {
  data: Data | undefined
  isPending: boolean
  isError: boolean
  error?: unknown
  refetch: () => unknown
}

export function Waiting({ text }: { text?: string }) {
  const { primary } = usePalette()
  return (
    <View style={styles.waiting}>
      <ActivityIndicator accessibilityLabel="Loading" size="large" color={primary} />
      {text ? <Label tone="muted">{text}</Label> : null}
    </View>
  )
}

interface LoadFailedProps {
  onRetry: () => unknown
  error?: unknown
  title?: string
  retryLabel?: string
}

/** Says whether the network is the reason. */
export function LoadFailed({
  onRetry,
  error,
  title = 'Could not load',
  retryLabel = 'Try Again',
}: LoadFailedProps) {
  const isOnline = useIsOnline()
  return (
    <EmptyState
      iconName={isOnline ? 'alert-circle-outline' : 'cloud-offline-outline'}
      title={isOnline ? title : 'You are offline'}
      subtitle={
        isOnline ? reasonOf(error) : 'Nothing is stored on this device. Connect to the network and try again.'
      }
      actionIcon="refresh"
      actionLabel={retryLabel}
      onAction={onRetry}
    />
  )
}

interface QueryViewProps<Data> {
  query: QueryState<Data>
  /** The title when there is no such record. */
  missing?: string
  failedTitle?: string
  children: (data: NonNullable<Data>) => ReactNode
}

/** Waiting, failure and absence of one record; then what shows it. */
export function QueryView<Data>({
  query,
  missing = 'Not found',
  failedTitle,
  children,
}: QueryViewProps<Data>) {
  if (query.data != null) return children(query.data)
  if (query.isError) return <LoadFailed title={failedTitle} error={query.error} onRetry={query.refetch} />
  return query.isPending ? <Waiting /> : <EmptyState iconName="help-circle-outline" title={missing} />
}

const styles = StyleSheet.create({
  waiting: { flexGrow: 1, alignItems: 'center', justifyContent: 'center', gap: SPACE.md, padding: SPACE.xxl },
})
