import { SwitchRow } from '@/components/ui/form/SwitchRow'
import { Notice } from '@/components/ui/Notice'
import { Section } from '@/components/ui/screen/Section'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useCheckoutSettingsStore } from '@/store/useCheckoutSettingsStore'
import { numberFormat } from '@/utils/number-format'

const describe = (count: number, areSold: boolean) =>
  [
    count === 1 ? '1 item has no stock yet.' : `${numberFormat().format(count)} items have no stock yet.`,
    areSold ? 'This register sells them all the same.' : 'They cannot be sold until you enter it.',
  ].join(' ')

/** Most shops begin with a list of names and prices, without stock. The switch is that of the checkout settings. */
export function MissingStock({ count }: { count: number }) {
  const { allowOutOfStockSales, setAllowOutOfStockSales } = useCheckoutSettingsStore()
  const may = usePermissionGuard('settings')
  return (
    <>
      <Notice
        tone={allowOutOfStockSales ? 'primary' : 'warning'}
        text={describe(count, allowOutOfStockSales)}
      />
      <Section rows>
        <SwitchRow
          title="Sell out-of-stock items"
          subtitle="Begin at once, and count your stock later"
          value={allowOutOfStockSales}
          onChange={(isAllowed) => may('update') && setAllowOutOfStockSales(isAllowed)}
        />
      </Section>
    </>
  )
}
