import { format } from 'date-fns/format'

import type { ReportFilter, ReportTab } from '@/types/report'

/** The head of an exported file or a printout. */
export const captionsOf = (filter: ReportFilter, tab: ReportTab, now: Date) => ({
  title: tab === 'expenses' ? 'Expenses Report' : 'Sales Report',
  period: filter.value,
  devices: filter.deviceFilter === 'all' ? 'All Devices' : 'This Device',
  salesFocus: filter.salesScopeType === 'all' ? 'All Sales' : filter.salesScopeLabel || 'Filtered Sales',
  generated: format(now, 'yyyy-MM-dd HH:mm'),
})
