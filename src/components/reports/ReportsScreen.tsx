/*
 * Puts the reports screen together: tabs, period bar, report content and the filter editor.
 * useReport supplies the data and the filter, useReportControls turns presses into filter and tab
 * changes, and useReportOutput prints or exports the report for the active tab. Width decides the
 * layout: a wide window has a side bar and an editor that replaces the report, a narrow one has a
 * tab bar and a modal editor.
 */
import { useState } from 'react'
import { useWindowDimensions } from 'react-native'

import { Button } from '@/components/ui/Button'
import { IconButton } from '@/components/ui/IconButton'
import { Column, Divider, Row } from '@/components/ui/layout'
import { Screen } from '@/components/ui/screen/Screen'
import { ScreenHeader } from '@/components/ui/screen/ScreenHeader'
import { useReport } from '@/hooks/queries/useReport'
import { useIsInFront } from '@/hooks/useIsInFront'
import { useOnReconnect } from '@/hooks/useOnReconnect'
import { useReportControls } from '@/hooks/useReportControls'
import { handleBack } from '@/services/domain/app-functions'
import type { ReportTab } from '@/types/report'

import type { ChartStyle } from './charts/chart-data'
import { PeriodBar } from './content/PeriodBar'
import { ReportContent } from './content/ReportContent'
import { Sidebar, TabBar } from './content/ReportTabs'
import { CustomizeReportModal } from './CustomizeReportModal'
import { useReportOutput } from './useReportOutput'

/** The width alone decides: a small tablet held upright has no room for the side bar. */
const SIDEBAR_MIN_WIDTH = 768

export function ReportsScreen() {
  // Read on every render, so rotating or resizing switches the layout at once; exactly 768 counts
  // as wide.
  const isWide = useWindowDimensions().width >= SIDEBAR_MIN_WIDTH
  const isInFront = useIsInFront()
  // The report is told whether this screen is in front.
  const report = useReport(isInFront)
  const controls = useReportControls(report.setFilter)
  const { activeTab, canAccessAllData, isCustomizing } = controls
  const { handleExportReport, printReport } = useReportOutput(report, activeTab)
  // Kept here and not in the content, so the style survives a period without a chart.
  const [chartStyle, setChartStyle] = useState<ChartStyle>('bar')
  useOnReconnect(() => {
    // Back online, it refreshes only if the last read failed or nothing has loaded yet, and only
    // when the screen is in front.
    if (isInFront && (report.error !== null || !report.isLoaded)) void report.refresh()
  })

  // Closes the editor first, because on a wide window it covers the report while the side bar
  // stays usable. Without this, a tab press there would change a report nobody can see.
  function onTabChange(tab: ReportTab) {
    controls.closeCustomizeReport()
    controls.switchTab(tab)
  }
  // The side bar and the tab bar take the same props, so only the layout decides which one is
  // drawn.
  const tabs = { activeTab, canAccessAllData, onTabChange }

  // These buttons belong to the report's header, so they go away with it when the embedded editor
  // is open.
  const actions = (
    <>
      <IconButton icon="print-outline" label="Print report" onPress={printReport} />
      <IconButton icon="share-outline" label="Export report" onPress={handleExportReport} />
      <Button compact icon="filter-outline" label="Filter" onPress={controls.handleCustomizeReport} />
    </>
  )

  return (
    <Screen>
      <Row fill gap={0} style={{ alignItems: 'stretch' }}>
        {isWide && <Sidebar {...tabs} />}
        <Column fill gap={0}>
          {!(isWide && isCustomizing) && (
            <>
              <ScreenHeader title="Reports" onBack={isWide ? undefined : handleBack} actions={actions} />
              <PeriodBar
                filter={report.filter}
                locationName={report.locationName}
                isUpdating={report.isUpdating}
                onPreset={controls.handlePresetFilterSelect}
                onRefresh={report.refresh}
              >
                {!isWide && <TabBar {...tabs} />}
              </PeriodBar>
              <Divider />
              <ReportContent
                report={report}
                tab={activeTab}
                isWide={isWide}
                chartStyle={chartStyle}
                onChartStyle={setChartStyle}
              />
            </>
          )}
          <CustomizeReportModal
            visible={isCustomizing}
            presentation={isWide ? 'embedded' : 'modal'}
            showSalesScopeFilters={activeTab === 'sales'}
            teamMemberOptions={report.teamMemberOptions}
            categoryOptions={report.categoryOptions}
            departmentOptions={report.departmentOptions}
            onApplyFilters={controls.handleApplyCustomFilters}
            onClose={controls.closeCustomizeReport}
          />
        </Column>
      </Row>
    </Screen>
  )
}
