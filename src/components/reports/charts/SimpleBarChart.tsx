import { View } from 'react-native'

import type { Choice } from '@/components/ui/form/choice'
import { Segments } from '@/components/ui/form/Segments'
import type { ChartPoint } from '@/types/report'

import type { ChartStyle } from './chart-data'
import { PlotArea, SeriesPlot } from './lazy-plots'
import { useReportMoney } from './useReportMoney'

const STYLES: Choice<ChartStyle>[] = [
  { value: 'bar', label: 'Bars', icon: 'bar-chart-outline' },
  { value: 'line', label: 'Trend', icon: 'trending-up-outline' },
]

export interface ChartStyleProps {
  chartStyle: ChartStyle
  onChartStyle: (style: ChartStyle) => void
}

export function ChartStyleToggle({ chartStyle, onChartStyle }: ChartStyleProps) {
  return (
    <View style={{ width: 168 }}>
      <Segments choices={STYLES} value={chartStyle} onChange={onChartStyle} />
    </View>
  )
}

export function SimpleBarChart({ series, chartStyle }: { series: ChartPoint[]; chartStyle: ChartStyle }) {
  const formatCurrency = useReportMoney()
  const inWords = series.map(({ label, value }) => `${label}: ${formatCurrency(value)}`).join('; ')
  return (
    <PlotArea label={`Net sales. ${inWords}`}>
      {(width) => <SeriesPlot series={series} chartStyle={chartStyle} width={width} />}
    </PlotArea>
  )
}
