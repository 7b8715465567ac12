import { Suspense } from 'react'
import { StyleSheet, View } from 'react-native'

import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'

import { DONUT_RADIUS, slicesOf } from './chart-data'
import { DonutPlot } from './lazy-plots'
import { Swatch } from './Swatch'
import { useReportMoney } from './useReportMoney'

interface PaymentDonutProps {
  netSalesByProvider: Record<string, number>
  /** It need not be the sum of the slices, which include added tax. */
  netSales: number
}

export function PaymentDonut({ netSalesByProvider, netSales }: PaymentDonutProps) {
  const formatCurrency = useReportMoney()
  const slices = slicesOf(netSalesByProvider)
  if (slices.length === 0) return null
  return (
    <Row wrap gap="xl" style={styles.centered}>
      <View style={styles.donut}>
        <Suspense>
          <DonutPlot slices={slices} />
        </Suspense>
        <View style={[StyleSheet.absoluteFill, styles.centered]}>
          <Label kind="title" figure center>
            {formatCurrency(netSales, true)}
          </Label>
          <Label kind="overline" tone="muted" center style={styles.capitals}>
            Net Sales
          </Label>
        </View>
      </View>
      <Column style={styles.legend}>
        {slices.map(({ name, color, percent, value }) => (
          <Row key={name} gap="sm">
            <Swatch color={color} />
            <Label fill numberOfLines={1}>
              {name}
            </Label>
            <Label figure tone="muted">{`${percent}%`}</Label>
            <Label figure kind="strong" style={styles.amount}>
              {formatCurrency(value)}
            </Label>
          </Row>
        ))}
      </Column>
    </Row>
  )
}

const styles = StyleSheet.create({
  centered: { justifyContent: 'center' },
  donut: { width: 2 * DONUT_RADIUS, height: 2 * DONUT_RADIUS },
  capitals: { textTransform: 'uppercase' },
  legend: { flexGrow: 1, flexShrink: 1, flexBasis: 280 },
  amount: { minWidth: 132, textAlign: 'right' },
})
