import { useEffect, useRef } from 'react'

import { useIsOnline } from '@/hooks/useIsOnline'
import { shareReport } from '@/services/domain/reports/export'
import { buildReportPrintout, sendReportPrintout } from '@/services/domain/reports/printout'
import { backendNow } from '@/services/platform/backend-clock'
import { showAlert } from '@/services/platform/device/alert'
import type { SheetFormat } from '@/services/platform/workbook'
import { useCurrencyCode } from '@/store/useAppStore'
import type { ReportFigures, ReportTab } from '@/types/report'

interface ShownReport {
  figures: ReportFigures
  isLoading: boolean
  /** The figures are still those of another period. */
  isUpdating: boolean
  isLoaded: boolean
  /** Why the last read failed: the figures are older ones. */
  error: string | null
}

/**
 * Whether the report may go on paper, which carries the current time. If not, says why: the zeros of a failed read or
 * the figures of noon must not pass for those of the evening.
 */
function checkReady({ isLoading, isUpdating, isLoaded, error }: ShownReport, isOnline: boolean): boolean {
  const isWorking = isOnline && (isLoading || isUpdating)
  const isCurrent = isLoaded && error === null && isOnline
  if (isWorking) showAlert('Please wait', 'The report is still loading.')
  else if (!isCurrent) showAlert('Report not loaded', 'Check your connection and refresh the report first.')
  return isCurrent && !isWorking
}

async function runReportExport(figures: ReportFigures, tab: ReportTab, format: SheetFormat): Promise<void> {
  try {
    await shareReport(figures, tab, format)
  } catch (error) {
    console.warn('[Reports] Export failed:', error)
    showAlert('Export failed', 'Could not generate the report file. Please try again.')
  }
}

async function runReportPrint(figures: ReportFigures, tab: ReportTab, currencyCode: string): Promise<void> {
  try {
    const now = backendNow()
    await sendReportPrintout((width) => buildReportPrintout(figures, tab, currencyCode, now, width))
    showAlert('Print sent', 'The filtered report was sent to your thermal printer.')
  } catch (error) {
    console.warn('[Reports] Print failed:', error)
    showAlert(
      'Print failed',
      'Could not print the report. Please check that a thermal printer is connected in Settings.',
    )
  }
}

/** The export and print buttons of the reports screen. Both tell their outcome in alerts, and neither gets busy. */
export function useReportOutput(report: ShownReport, tab: ReportTab) {
  const currencyCode = useCurrencyCode()
  const isOnline = useIsOnline()
  // A sale may come in, or the operator change, while the question for the format is open.
  const latest = useRef({ report, tab, isOnline })
  useEffect(() => {
    latest.current = { report, tab, isOnline }
  })

  function exportAs(format: SheetFormat): void {
    const shown = latest.current
    if (checkReady(shown.report, shown.isOnline))
      void runReportExport(shown.report.figures, shown.tab, format)
  }

  return {
    handleExportReport(): void {
      if (!checkReady(report, isOnline)) return
      showAlert('Export Report', 'Choose a format to export the current report.', [
        { text: 'Excel (.xlsx)', onPress: () => exportAs('xlsx') },
        { text: 'CSV (.csv)', onPress: () => exportAs('csv') },
        { text: 'Cancel', style: 'cancel' },
      ])
    },
    printReport(): void {
      if (!checkReady(report, isOnline)) return
      void runReportPrint(report.figures, tab, currencyCode)
    },
  }
}
