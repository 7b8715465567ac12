import { usePalette } from '@/hooks/theme/usePalette'

import { Avatar } from './Avatar'
import type { GlyphName } from './glyph'
import { Icon } from './Icon'
import { Label } from './Label'
import { Column, Row } from './layout'

interface TileProps {
  of: { name: string; tile_color?: string | null; image_url?: string | null }
  size?: number
}

/** Of an item, a category or a department: its picture, or the first two characters of its name. */
export function Tile({ of: { name, tile_color, image_url }, size }: TileProps) {
  const letters = [...name].slice(0, 2).join('').toUpperCase()
  return (
    <Avatar
      square
      size={size}
      name={name}
      initials={letters}
      color={tile_color || null}
      imageUrl={image_url}
    />
  )
}

/** At the top of a form: the tile as the typed name makes it. */
export function TilePreview({ name, icon, color }: { name: string; icon: GlyphName; color?: string | null }) {
  const { primary } = usePalette()
  return (
    <Column gap="sm" style={{ alignItems: 'center' }}>
      <Tile size={72} of={{ name, tile_color: color || primary }} />
      <Row gap="xs" style={{ maxWidth: '100%' }}>
        <Icon name={icon} size={16} tone="muted" />
        <Label kind="strong" numberOfLines={1} style={{ flexShrink: 1 }}>
          {name}
        </Label>
      </Row>
    </Column>
  )
}
