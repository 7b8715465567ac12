import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { Column } from '@/components/ui/layout'

import { type PosTile, PosTileModal } from '../../PosTileModal'
import { TilePreview } from '../../tile/TilePreview'
import type { ItemEditor } from '../useItemEditor'

export function TileField({ editor: { values, isCreating, change } }: { editor: ItemEditor }) {
  const { tile, name } = values
  const [isEditing, setEditing] = useState(false)

  // The editor knows only the files that were picked since it opened.
  const take = (edited: PosTile) =>
    change({ tile: edited.imageUri === tile.imageUri ? { ...edited, pickedFile: tile.pickedFile } : edited })

  return (
    <Column gap="xs">
      <TilePreview {...tile} label={name || tile.label || (isCreating ? 'New Item' : 'Item')} />
      <Button compact variant="text" label="Edit POS tile" onPress={() => setEditing(true)} />
      {isEditing && (
        <PosTileModal
          visible
          initialImageUri={tile.imageUri}
          initialColor={tile.color}
          initialLabel={tile.label}
          onSave={take}
          onClose={() => setEditing(false)}
        />
      )}
    </Column>
  )
}
