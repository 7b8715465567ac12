/*
 * Shows a page of fixed sample figures: a chart of paired values for a chosen period, and a set of
 * tiles. The period lives in Analytics, where the tabs change it, and passes down to Statistics,
 * which picks the matching pairs. The tiles don't depend on it, so they stay the same on every
 * tab.
 */
import { useState } from 'react'

import { Segments } from '@/components/ui/form/Segments'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Card, Row } from '@/components/ui/layout'
import { Page, Screen } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { usePalette } from '@/hooks/theme/usePalette'
import { handleBack } from '@/services/domain/app-functions'

import { SAMPLE_AXIS, SAMPLE_PAIRS, SAMPLE_TILES, type SamplePeriod } from './analytics/samples'
import { PairsPlot, PlotArea } from './charts/lazy-plots'
import { Swatch } from './charts/Swatch'

/**
 * Each value serves as its own label and as the key into SAMPLE_PAIRS, hence the literal types.
 */
const TABS = (['Weekly', 'Monthly', 'Extended'] as const).map((value) => ({ value, label: value }))

function Statistics({ period }: { period: SamplePeriod }) {
  const { primary, mutedText } = usePalette()
  // In each pair the first value is transactions and the second loan; legend and plot colours
  // follow that order.
  const pairs = SAMPLE_PAIRS[period]
  // Puts the chart into words for screen readers: a pair labelled Sun with 6500000 and 1300000
  // reads "Sun: 6500000 and 1300000", and pairs are joined by semicolons.
  const inWords = pairs.map(({ label, values }) => `${label}: ${values.join(' and ')}`).join('; ')
  return (
    <Card>
      <Row gap="sm">
        <Label kind="heading" fill>
          Statistics
        </Label>
        <Swatch color={primary} />
        <Label kind="caption">Transactions</Label>
        <Swatch color={mutedText} />
        <Label kind="caption">Loan</Label>
      </Row>
      <PlotArea label={`Transactions and loan. ${inWords}`}>
        {(width) => <PairsPlot {...SAMPLE_AXIS} pairs={pairs} colors={[primary, mutedText]} width={width} />}
      </PlotArea>
    </Card>
  )
}

/** Sample figures, the same for every shop. */
export function Analytics() {
  const [period, setPeriod] = useState<SamplePeriod>('Weekly')
  return (
    <Screen title="Analytics" subtitle="Sample figures" onBack={handleBack}>
      <Page>
        <Segments choices={TABS} value={period} onChange={setPeriod} />
        <Statistics period={period} />
        <Section title="Overview">
          <Row wrap>
            {SAMPLE_TILES.map(({ caption, value, icon, tone }) => (
              <Card key={caption} gap="xs" style={{ flexGrow: 1, flexBasis: '40%' }}>
                <Icon name={icon} tone={tone} size={28} />
                <Label kind="caption" tone="muted">
                  {caption}
                </Label>
                <Label kind="heading" figure>
                  {value}
                </Label>
              </Card>
            ))}
          </Row>
        </Section>
      </Page>
    </Screen>
  )
}
