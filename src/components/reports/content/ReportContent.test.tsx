import { screen } from '@testing-library/react-native'
import type { ComponentProps } from 'react'

import { renderScreen } from '@test/render-screen'
import { signInToShop } from '@test/shop'
import { filterFromPreset } from '@/services/domain/reports/filter'
import { stateBeforeLoad } from '@/services/domain/reports/live-report'

import { ReportContent } from './ReportContent'

type Report = ComponentProps<typeof ReportContent>['report']

const blank = stateBeforeLoad(filterFromPreset('last-month'))
const progress = { loaded: 500, total: 900 }
/** Sales without a payment on a register, as invoices are. */
const figures = { ...blank.figures, summary: { ...blank.figures.summary, salesCount: 2 } }

const aReport = (over: Partial<Report>): Report => ({
  ...blank,
  isLoading: false,
  isLoaded: true,
  hasExpenses: false,
  locationName: undefined,
  teamMemberOptions: [],
  categoryOptions: [],
  departmentOptions: [],
  setFilter: jest.fn(),
  refresh: jest.fn(),
  ...over,
})

test.each<{ why: string; report: Partial<Report>; says: string[] }>([
  {
    why: 'a long load shows its progress',
    report: { isLoading: true, progress },
    says: ['500 of 900 sales read'],
  },
  {
    why: 'a long period is not called empty while it is read',
    report: { isUpdating: true, progress },
    says: ['Updating report...', '500 of 900 sales read'],
  },
  {
    why: 'a part of a period does not pass for the whole',
    report: { figures: { ...figures, coverageNote: 'Only the newest sales' } },
    says: ['Only the newest sales', 'Sales Overview'],
  },
  {
    why: 'a period that fails after a failed load is no endless wait',
    report: { isLoaded: false, filter: filterFromPreset('7d') },
    says: ['Could not load the report'],
  },
  { why: 'invoices alone are sales too', report: { figures }, says: ['Sales Overview'] },
])('$why', async ({ report, says }) => {
  await signInToShop()
  await renderScreen(
    <ReportContent
      report={aReport(report)}
      tab="sales"
      isWide={false}
      chartStyle="bar"
      onChartStyle={jest.fn()}
    />,
  )
  for (const text of says) await screen.findByText(text)
  expect(screen.queryAllByText('No transactions found').length).toBe(0)
})

test('what is said of the counted sales is not said of the expenses', async () => {
  await signInToShop()
  const report = aReport({ figures: { ...figures, coverageNote: 'Only the newest sales' } })
  const chart = { chartStyle: 'bar', onChartStyle: jest.fn() } as const
  await renderScreen(<ReportContent report={report} tab="expenses" isWide={false} {...chart} />)
  await screen.findByText('No expense data available for the selected period.')
  expect(screen.queryByText('Only the newest sales')).toBeNull()
})
