import { memo } from 'react'

import { Avatar } from '@/components/ui/Avatar'
import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { StatusBadge } from '@/components/ui/StatusBadge'
import type { CatalogItem } from '@/types/catalog'

import { letterOf, priceTextOf, stockLineOf } from './item-texts'

interface ItemCardProps {
  item: CatalogItem
  canEdit: boolean
  formatPrice: (amount: number) => string
  onEdit: (item: CatalogItem) => void
  /** For a deactivated item. */
  onActivate?: (item: CatalogItem) => unknown
}

export const ItemCard = memo(function ItemCard(props: ItemCardProps) {
  const { item, canEdit, formatPrice, onEdit, onActivate } = props
  const { name, image_url, tile_color } = item
  const stock = stockLineOf(item)
  const price = priceTextOf(item, formatPrice)
  return (
    <SettingRow
      accessibilityLabel={`${name}, ${stock.text}, ${price}`}
      leading={
        <Avatar
          square
          size={48}
          name={name}
          initials={letterOf(item)}
          imageUrl={image_url}
          color={tile_color || null}
        />
      }
      title={name}
      note={
        <Row wrap gap="xs">
          <Label kind="caption" tone={stock.isOut ? 'danger' : 'muted'}>
            {stock.text}
          </Label>
          {!canEdit && <StatusBadge icon="eye-outline" label="View Only" />}
        </Row>
      }
      value={price}
      actions={
        canEdit &&
        onActivate && (
          <Button
            compact
            variant="secondary"
            label="Activate"
            accessibilityLabel={`Activate ${name}`}
            onPress={() => onActivate(item)}
          />
        )
      }
      disabled={!canEdit}
      onPress={canEdit ? () => onEdit(item) : undefined}
    />
  )
})
