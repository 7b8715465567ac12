import { ScrollView } from 'react-native'

import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { LoadFailed } from '@/components/ui/list/QueryView'
import { Notice } from '@/components/ui/Notice'
import { OfflineIndicator } from '@/components/ui/OfflineIndicator'
import { SPACE } from '@/constants/layout'
import type { useReport } from '@/hooks/queries/useReport'
import { useIsOnline } from '@/hooks/useIsOnline'
import type { ReportTab } from '@/types/report'

import type { ChartStyleProps } from '../charts/SimpleBarChart'
import { ExpenseSections } from './ExpenseSections'
import { ReportPage } from './ReportPage'
import { SalesOverview } from './SalesOverview'
import { SalesReport } from './SalesReport'
import { Working } from './Working'

const REFRESHING = { title: 'Refreshing data', text: 'Updating your reports with the latest information' }

interface ReportContentProps extends ChartStyleProps {
  report: ReturnType<typeof useReport>
  tab: ReportTab
  isWide: boolean
}

export function ReportContent({ report, tab, isWide, ...chart }: ReportContentProps) {
  const isOnline = useIsOnline()
  const { figures, filter, firstTotals, progress, error, isLoading, isUpdating, refresh } = report

  if (!isOnline)
    return <OfflineIndicator customMessage="Connect to the internet to see the latest reports data" />
  // Until the figures of the chosen period are there, those of another one must not stand under its title.
  if (isLoading || (isUpdating && figures.filter !== filter)) {
    return (
      <ScrollView keyboardShouldPersistTaps="handled" contentContainerStyle={{ padding: SPACE.lg }}>
        <Working
          {...(report.isRefreshing && REFRESHING)}
          {...(isUpdating && { text: 'Updating report...' })}
          progress={progress}
        />
        {tab === 'sales' && firstTotals && <SalesOverview summary={firstTotals} isWide={isWide} />}
      </ScrollView>
    )
  }
  if (!report.isLoaded)
    return <LoadFailed title="Could not load the report" error={error} onRetry={refresh} />

  const notices = (
    <>
      {isUpdating && <Working text="Updating report..." progress={progress} />}
      {error !== null && !isUpdating && (
        <Notice tone="warning" text={`Could not refresh. This is what was loaded before. ${error}`}>
          <Button compact variant="text" label="Try Again" onPress={refresh} />
        </Notice>
      )}
      {tab === 'sales' && figures.coverageNote ? <Notice tone="warning" text={figures.coverageNote} /> : null}
    </>
  )
  // Invoices are sales without a payment on a register.
  const hasSales = figures.countedPayments.length > 0 || figures.summary.salesCount > 0
  if (tab === 'sales' && hasSales) {
    return <SalesReport figures={figures} isWide={isWide} notices={notices} onRefresh={refresh} {...chart} />
  }

  return (
    <ReportPage notices={notices} onRefresh={refresh}>
      {!hasSales && !isUpdating && (tab === 'sales' || isWide) && (
        <EmptyState
          title="No transactions found"
          subtitle="There are no transactions for the selected period"
        />
      )}
      {tab === 'expenses' &&
        (report.hasExpenses ? (
          <ExpenseSections figures={figures} />
        ) : (
          <Notice tone="muted" text="No expense data available for the selected period." />
        ))}
    </ReportPage>
  )
}
