import { type ComponentType, lazy, type ReactNode, Suspense, useState } from 'react'
import { View } from 'react-native'

import { Waiting } from '@/components/ui/list/QueryView'
import { Notice } from '@/components/ui/Notice'

import { PLOT_HEIGHT } from './chart-data'
import type * as plots from './plots'

const Unavailable = () => <Notice tone="warning" text="The chart could not be loaded." />

/** The chart library is large, and loads with the first chart. Should that fail, the figures around it stay. */
const lazyPlot = <Props,>(pick: (all: typeof plots) => ComponentType<Props>) =>
  lazy<ComponentType<Props>>(() =>
    import('./plots').then(
      (all) => ({ default: pick(all) }),
      (error: unknown) => {
        console.warn('[Reports] The charts could not be loaded:', error)
        return { default: Unavailable }
      },
    ),
  )

export const SeriesPlot = lazyPlot((all) => all.SeriesPlot)
export const DonutPlot = lazyPlot((all) => all.DonutPlot)
export const PairsPlot = lazyPlot((all) => all.PairsPlot)

interface PlotAreaProps {
  /** The chart in words, for a screen reader. */
  label: string
  children: (width: number) => ReactNode
}

/** Keeps a plot's room while it loads, and tells it its width. */
export function PlotArea({ label, children }: PlotAreaProps) {
  const [width, setWidth] = useState(0)
  return (
    <View
      accessible
      role="img"
      aria-label={label}
      onLayout={({ nativeEvent }) => setWidth(nativeEvent.layout.width)}
      style={{ minHeight: PLOT_HEIGHT, overflow: 'hidden' }}
    >
      <Suspense fallback={<Waiting />}>{width > 0 && children(width)}</Suspense>
    </View>
  )
}
