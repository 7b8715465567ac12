import { useState } from 'react'

import { Button } from '@/components/ui/Button'
import { Column } from '@/components/ui/layout'

import { type PosTile, PosTileModal } from '../../PosTileModal'
import { forgetInterruptedForm, keepInterruptedForm } from '../interrupted-form'
import { TilePreview } from '../../tile/TilePreview'
import type { ItemEditor } from '../useItemEditor'

export function TileField({ editor }: { editor: ItemEditor }) {
  const { values, isCreating, isRoute, itemId, opened, form, change } = editor
  const { tile, name } = values
  const [isEditing, setEditing] = useState(false)

  // The editor knows only the files that were picked since it opened.
  const withFile = (edited: PosTile) =>
    edited.imageUri === tile.imageUri ? { ...edited, pickedFile: tile.pickedFile } : edited

  function keep(edited: PosTile | null) {
    if (isRoute) return
    if (!edited) return forgetInterruptedForm()
    const { categoryId, unitId } = values
    const entered = { ...form.getValues(), categoryId, unitId, tile: withFile(edited) }
    keepInterruptedForm({ itemId, opened, values: entered })
  }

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
          onSave={(edited) => change({ tile: withFile(edited) })}
          onTaking={keep}
          onClose={() => {
            keep(null)
            setEditing(false)
          }}
        />
      )}
    </Column>
  )
}
