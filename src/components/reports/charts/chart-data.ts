import { BRAND_ACCENT } from '@/constants/Colors'
import type { ChartPoint, RankedSalesRow } from '@/types/report'

export type ChartStyle = 'bar' | 'line'

export const PLOT_HEIGHT = 180
export const DONUT_RADIUS = 92
export const AXIS_SECTIONS = 4

export const getMaxValue = (series: readonly ChartPoint[]): number =>
  Math.max(0, ...series.map(({ value }) => value))

function axisText(value: number): string {
  if (value >= 1e6) return `${(value / 1e6).toFixed(1)}M`
  return value >= 1e3 ? `${Math.round(value / 1e3)}K` : String(Math.round(value))
}

/** From the bottom to the top. */
export const axisLabels = (top: number): string[] =>
  Array.from({ length: AXIS_SECTIONS + 1 }, (_, step) => axisText((top * step) / AXIS_SECTIONS))

const PROVIDER_COLORS = new Map([
  ['Voda Lipa', '#E31E24'],
  ['Airtel Lipa', '#FF6B35'],
  ['Tigo Lipa', '#1DA1F2'],
  ['Halotel', '#9C27B0'],
  ['NMB', '#00A651'],
  ['CRDB', '#0066CC'],
  ['SELCOM', '#FF9500'],
  ['ABSA', '#DC143C'],
  ['EXIM', '#4CAF50'],
  ['DTB', '#795548'],
  ['Stanbic', '#2196F3'],
  ['PesaPal', '#673AB7'],
  ['Cheque', '#FF9500'],
  ['Others', '#AF52DE'],
  ['Gift Certificate', '#FF69B4'],
  ['Complimentary', '#10B981'],
])

/** Cash, too, has the brand's colour. */
export const getProviderColor = (name: string): string => PROVIDER_COLORS.get(name) ?? BRAND_ACCENT

/** Providers that share a colour get ever lighter tints of it, or the legend could not tell their slices apart. */
function tinted(color: string, steps: number): string {
  const lighten = (hex: string) => Math.round(255 - (255 - parseInt(hex, 16)) * 0.62 ** steps).toString(16)
  return steps === 0 ? color : color.replace(/\w\w/g, lighten)
}

export interface Slice {
  name: string
  value: number
  color: string
  percent: number
}

/** The providers that brought something in, largest first. */
export function slicesOf(netSalesByProvider: Record<string, number>): Slice[] {
  const entries = Object.entries(netSalesByProvider)
    .filter(([name, value]) => name && value > 0)
    .sort(([, a], [, b]) => b - a)
  const sum = entries.reduce((total, [, value]) => total + value, 0)
  return entries.map(([name, value], index) => {
    const color = getProviderColor(name)
    const sameBefore = entries.slice(0, index).filter(([other]) => getProviderColor(other) === color)
    return { name, value, color: tinted(color, sameBefore.length), percent: Math.round((100 * value) / sum) }
  })
}

const MOST_BARS = 8
const LEAST_SHARE = 0.04

export function categoryBarsOf(categories: readonly RankedSalesRow[]) {
  const rows = categories.slice(0, MOST_BARS).map((row) => ({ ...row, amount: Math.max(row.amount, 0) }))
  const largest = Math.max(0, ...rows.map(({ amount }) => amount))
  return rows.map((row) => ({ ...row, share: largest && Math.max(LEAST_SHARE, row.amount / largest) }))
}
