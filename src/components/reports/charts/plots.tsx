import { StyleSheet, View } from 'react-native'
import { BarChart, LineChart, PieChart } from 'react-native-gifted-charts'

import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'
import type { ChartPoint } from '@/types/report'

import {
  AXIS_SECTIONS,
  axisLabels,
  type ChartStyle,
  DONUT_RADIUS,
  getMaxValue,
  PLOT_HEIGHT,
  type Slice,
} from './chart-data'

const AXIS_WIDTH = 44
const AXIS_FONT_SIZE = 11

/** Each label has a slot of the same width, so that a whole period is in view at any size. */
function useFrame(width: number, slots: number) {
  const { mutedText, borderColor } = usePalette()
  const frame = {
    width: width - AXIS_WIDTH,
    height: PLOT_HEIGHT,
    yAxisLabelWidth: AXIS_WIDTH,
    yAxisTextStyle: { color: mutedText, fontSize: AXIS_FONT_SIZE, fontFamily: Fonts.regular },
    yAxisThickness: 0,
    xAxisColor: borderColor,
    xAxisLabelsHeight: 0,
    rulesType: 'solid',
    rulesColor: borderColor,
    endSpacing: 0,
    disableScroll: true,
  }
  return { frame, slot: frame.width / slots }
}

/** The library counts a bar chart's `initialSpacing` twice, so the room before the first bar is added to the axis. */
const ledBy = (lead: number, width: number) => ({
  initialSpacing: 0,
  yAxisLabelWidth: AXIS_WIDTH + lead,
  width: width - AXIS_WIDTH - lead,
})

/** The library cuts its own labels off in a narrow slot; these wrap. */
function SlotLabels({ of }: { of: readonly { label: string }[] }) {
  return (
    <Row gap={0} style={styles.labels}>
      {of.map(({ label }) => (
        <Label key={label} fill center tone="muted" style={styles.label}>
          {label}
        </Label>
      ))}
    </Row>
  )
}

interface SeriesPlotProps {
  series: readonly ChartPoint[]
  chartStyle: ChartStyle
  width: number
}

export function SeriesPlot({ series, chartStyle, width }: SeriesPlotProps) {
  const { primary } = usePalette()
  const { frame, slot } = useFrame(width, series.length)
  const top = getMaxValue(series)
  const barWidth = Math.min(slot * 0.6, 48)
  const chart = {
    ...frame,
    data: series.map(({ value }) => ({ value: Math.max(value, 0) })),
    noOfSections: AXIS_SECTIONS,
    ...(top > 0 && { maxValue: top, yAxisLabelTexts: axisLabels(top) }),
  }
  return (
    <View>
      {chartStyle === 'bar' ? (
        <BarChart
          {...chart}
          disablePress
          frontColor={primary}
          barWidth={barWidth}
          spacing={slot - barWidth}
          {...ledBy((slot - barWidth) / 2, width)}
          barBorderTopLeftRadius={4}
          barBorderTopRightRadius={4}
        />
      ) : (
        <LineChart
          {...chart}
          areaChart
          curved
          curvature={0.08}
          thickness={2}
          color={primary}
          dataPointsColor={primary}
          startFillColor={primary}
          endFillColor={primary}
          startOpacity={0.25}
          endOpacity={0.02}
          spacing={slot}
          initialSpacing={slot / 2}
        />
      )}
      <SlotLabels of={series} />
    </View>
  )
}

export function DonutPlot({ slices }: { slices: readonly Slice[] }) {
  const { background } = usePalette()
  return (
    <PieChart
      donut
      data={slices.map(({ value, color }) => ({ value, color }))}
      radius={DONUT_RADIUS}
      innerRadius={62}
      innerCircleColor={background}
    />
  )
}

interface PairsPlotProps {
  pairs: readonly { label: string; values: readonly [number, number] }[]
  colors: readonly [string, string]
  top: number
  /** Each stands at the height of its value. */
  marks: readonly ChartPoint[]
  width: number
}

export function PairsPlot({ pairs, colors, top, marks, width }: PairsPlotProps) {
  const { frame, slot } = useFrame(width, pairs.length)
  const barWidth = Math.min(slot / 4, 24)
  const gap = slot - 2 * barWidth - 2
  const bars = pairs.flatMap(({ values: [first, second] }) => [
    { value: first, frontColor: colors[0], spacing: 2 },
    { value: second, frontColor: colors[1], spacing: gap },
  ])
  return (
    <View>
      <BarChart
        {...frame}
        data={bars}
        disablePress
        maxValue={top}
        noOfSections={3}
        yAxisLabelTexts={[' ', ' ', ' ', ' ']}
        barWidth={barWidth}
        barBorderRadius={barWidth / 2}
        {...ledBy(gap / 2, width)}
      />
      {marks.map(({ label, value }) => (
        <Label
          key={label}
          center
          tone="muted"
          style={[styles.label, styles.mark, { top: PLOT_HEIGHT * (1 - value / top) }]}
        >
          {label}
        </Label>
      ))}
      <SlotLabels of={pairs} />
    </View>
  )
}

const styles = StyleSheet.create({
  labels: { marginLeft: AXIS_WIDTH, alignItems: 'flex-start' },
  label: { fontSize: AXIS_FONT_SIZE, lineHeight: 14 },
  mark: { position: 'absolute', width: AXIS_WIDTH, marginTop: 3 },
})
