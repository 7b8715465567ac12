import { SwitchField } from '@/components/ui/form/SwitchRow'
import { Section } from '@/components/ui/screen/Section'

import { CategoryField } from '../fields/CategoryField'
import { PriceFields, UnitField } from '../fields/price-fields'
import { StockField } from '../fields/stock-fields'
import { BarcodeField, DescriptionField, NameField } from '../fields/text-fields'
import { VariationsSection } from '../fields/VariationsSection'
import type { ItemEditor } from '../useItemEditor'

const SCANNER_HINT = 'Scan a barcode with a connected scanner to auto-create the item.'
const VARIATIONS_HINT =
  'Add a custom set of options to create variations for an item. For example, add a size option set to create variations for small, medium and large.'

/** The fields in the order of the route. */
export function RouteSections({ editor }: { editor: ItemEditor }) {
  const { control } = editor.form
  return (
    <>
      <Section title="Details">
        <NameField editor={editor} hint={SCANNER_HINT} />
        {editor.values.variations.length <= 1 && (
          <>
            <PriceFields editor={editor} />
            <StockField editor={editor} />
          </>
        )}
        <UnitField editor={editor} />
        <DescriptionField editor={editor} />
        <Section rows>
          <SwitchField control={control} name="isTaxable" title="Taxable" />
        </Section>
        <CategoryField editor={editor} />
      </Section>
      <VariationsSection editor={editor} description={VARIATIONS_HINT} />
      <Section rows>
        <SwitchField control={control} name="trackStock" title="Track stock quantity" />
      </Section>
      <Section title="Additional Details">
        <BarcodeField editor={editor} hint={SCANNER_HINT} />
      </Section>
    </>
  )
}
