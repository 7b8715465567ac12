/*
 * Draws one line of a category's contents, choosing the layout by the line's `type`: a section
 * heading, a subcategory, an item or the note that there are no items. `kind` says where the list
 * is shown and changes wording and details within those layouts. Taps go out through the
 * callbacks, so nothing is changed here.
 */
import { StyleSheet } from 'react-native'

import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { Tile } from '@/components/ui/Tile'
import { SPACE } from '@/constants/layout'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import type { CatalogItem, Category } from '@/types/catalog'
import { counted } from '@/utils/counted'

import type { DetailsKind, Line } from './lines'

export interface LineProps {
  kind: DetailsKind
  onOpenSubcategory: (subcategory: Category) => void
  onEditItem: (item: CatalogItem) => void
  /**
   * Reached from two places: the heading of the items, except on the route, and the button under
   * the empty note.
   */
  onAssign: () => void
}

export function DetailsLine({
  line,
  kind,
  onOpenSubcategory,
  onEditItem,
  onAssign,
}: LineProps & { line: Line }) {
  const formatCurrency = useCurrencyFormatter()
  const isRoute = kind === 'route'
  switch (line.type) {
    case 'subcategories':
    case 'items': {
      // Both headings share a layout, but assigning applies to items alone. The count is that of
      // the rows left after the search, so three matches among forty items read "Items (3)".
      const isItems = line.type === 'items'
      return (
        <Row style={styles.heading}>
          <Label accessibilityRole="header" kind="heading" fill>
            {`${isItems ? 'Items' : 'Subcategories'} (${line.count})`}
          </Label>
          {isItems && !isRoute && <Button compact variant="text" label="Assign items" onPress={onAssign} />}
        </Row>
      )
    }
    case 'subcategory': {
      // One is spelled out and other numbers are digits: 1 gives "One subcategory", 0 gives "0
      // subcategories". On the route a single item goes through `counted` as well.
      const { name, tile_color, subcategoryCount, itemCount } = line.subcategory
      return (
        <SettingRow
          title={name}
          subtitle={subcategoryCount === 1 ? 'One subcategory' : `${subcategoryCount} subcategories`}
          value={itemCount === 1 && !isRoute ? 'One item' : counted(itemCount, 'item')}
          leading={<Tile of={{ name, tile_color }} />}
          onPress={() => onOpenSubcategory(line.subcategory)}
        />
      )
    }
    case 'item': {
      const { item } = line
      // `variations` may be absent, which counts as zero.
      const priceCount = item.variations?.length ?? 0
      // Three variations in a subcategory give "3 prices" for both subtitle and value. In the
      // other kinds this stays null, so the value is the formatted `item.price` however many
      // variations there are.
      const prices = kind === 'subcategory' && priceCount > 1 ? `${priceCount} prices` : null
      return (
        <SettingRow
          title={item.name}
          subtitle={kind === 'subcategory' ? (prices ?? 'Variable') : null}
          value={prices ?? formatCurrency(item.price)}
          leading={<Tile of={item} />}
          onPress={() => onEditItem(item)}
        />
      )
    }
    // Comes below the items heading, which is listed even with a count of 0. A search without
    // matches ends here too.
    case 'no items':
      return (
        <Column padding="lg" style={styles.empty}>
          <Label tone="muted" center>{`No items in this ${isRoute ? 'category' : kind} yet.`}</Label>
          <Button
            compact
            variant="secondary"
            label={isRoute ? 'Add Items' : 'Assign items'}
            onPress={onAssign}
          />
        </Column>
      )
  }
}

const styles = StyleSheet.create({
  heading: { minHeight: 56, paddingTop: SPACE.md, paddingLeft: SPACE.lg, paddingRight: SPACE.xs },
  empty: { alignItems: 'center' },
})
