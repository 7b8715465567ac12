import { FormField } from '@/components/ui/form/FormField'
import { SwitchField } from '@/components/ui/form/SwitchRow'
import { Section } from '@/components/ui/screen/Section'
import { useIsTablet } from '@/hooks/layout/useIsTablet'

import { Pair } from '../../variation/Pair'
import { EXPIRY_FIELD } from '../../variation/variation-form'
import type { ItemEditor } from '../useItemEditor'
import { PriceFields, UnitField } from './price-fields'
import { StockField } from './stock-fields'
import { BarcodeField, type BarcodeLookup } from './text-fields'

/**
 * The fields of the default variation. In a sheet, rows replace them once there is a second variation. Only the tax
 * stays, and a new item's barcode, which may be scanned before or after its sizes are entered.
 */
export function InventorySection({ editor, lookup }: { editor: ItemEditor; lookup?: BarcodeLookup }) {
  const { form, values, isCreating, isRoute } = editor
  const { control } = form
  const fill = useIsTablet()
  const taxable = <SwitchField control={control} name="isTaxable" title="Taxable" />
  if (!isRoute && values.variations.length > 1) {
    return (
      <>
        {isCreating && <BarcodeField editor={editor} lookup={lookup} />}
        <Section rows>{taxable}</Section>
      </>
    )
  }
  return (
    <Section title="Price and inventory">
      <PriceFields editor={editor} />
      <Pair>
        <UnitField editor={editor} fill={fill} />
        <BarcodeField editor={editor} lookup={lookup} fill={fill} />
      </Pair>
      <Section rows>
        {taxable}
        <SwitchField control={control} name="trackStock" title="Track stock quantity" />
      </Section>
      <StockField editor={editor} />
      {!isRoute && <FormField control={control} {...EXPIRY_FIELD} />}
    </Section>
  )
}
