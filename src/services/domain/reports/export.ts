import { backendNow } from '@/services/platform/backend-clock'
import { shareFile } from '@/services/platform/device/files'
import { MIME_TYPES, type SheetFormat, writeWorkbook } from '@/services/platform/workbook'
import type { ReportFigures, ReportSheet, ReportTab } from '@/types/report'
import { exportTimestamp, sanitizeFileName, sheetsToCsv, toWorksheets } from '@/utils/export-report'

import { buildReportSheets } from './sheets'

/** Ends when the share sheet is dismissed, and quietly on a device that cannot share. */
export async function exportReport(
  stem: string,
  sheets: readonly ReportSheet[],
  format: SheetFormat,
): Promise<void> {
  await shareFile({
    name: `${sanitizeFileName(stem)}.${format}`,
    title: `${stem}.${format}`,
    mimeType: MIME_TYPES[format],
    content: format === 'csv' ? sheetsToCsv(sheets) : await writeWorkbook(toWorksheets(sheets)),
  })
}

export async function shareReport(
  figures: ReportFigures,
  tab: ReportTab,
  format: SheetFormat,
  now = backendNow(),
): Promise<void> {
  await exportReport(`${tab}-report_${exportTimestamp(now)}`, buildReportSheets(figures, tab, now), format)
}
