import type { ReportFigures } from '@/types/report'
import { counted } from '@/utils/counted'

import { listUnsentSales } from '../reconciliation-service'

/** Notes on a file or a printout how many of this register's sales the backend's figures still lack. */
export async function withUnsentSales(figures: ReportFigures): Promise<ReportFigures> {
  const { startDate, endDate } = figures.filter
  const unsent = (await listUnsentSales()).filter(({ created_at }) => {
    const madeAt = new Date(created_at)
    return madeAt >= startDate && madeAt <= endDate
  })
  if (unsent.length === 0) return figures
  const note = `Not in these figures yet: ${counted(unsent.length, 'sale')} that this register has still to send.`
  return { ...figures, coverageNote: [figures.coverageNote, note].filter(Boolean).join(' ') }
}
