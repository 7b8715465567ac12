import type { ReportFigures, ReportFilter } from '@/types/report'
import { counted } from '@/utils/counted'

import { listUnsentSales } from '../reconciliation-service'

/** How many of this register's sales the backend's figures still lack. Null for none. */
export async function noteUnsentSales({ startDate, endDate }: ReportFilter): Promise<string | null> {
  const unsent = (await listUnsentSales()).filter(({ created_at }) => {
    const madeAt = new Date(created_at)
    return madeAt >= startDate && madeAt <= endDate
  })
  if (unsent.length === 0) return null
  return `Not in these figures yet: ${counted(unsent.length, 'sale')} that this register has still to send.`
}

/** For a file or a printout. */
export async function withUnsentSales(figures: ReportFigures): Promise<ReportFigures> {
  const note = await noteUnsentSales(figures.filter)
  return note ? { ...figures, coverageNote: [figures.coverageNote, note].filter(Boolean).join(' ') } : figures
}
