import { useState } from 'react'

import { FloatingModal } from '@/components/ui/FloatingModal'
import { Segments } from '@/components/ui/form/Segments'
import { TextField } from '@/components/ui/form/TextField'
import { Page } from '@/components/ui/screen/Screen'
import { useFreshState } from '@/hooks/useFreshState'
import type { PickedFile } from '@/types/files'

import { ImageActions } from './tile/ImageActions'
import { Swatches } from './tile/Swatches'
import { TilePreview } from './tile/TilePreview'

export interface PosTile {
  imageUri: string | null
  color: string | null
  label: string
  /** The picked file behind `imageUri`: a browser's address does not tell the kind of file. */
  pickedFile?: PickedFile
}

interface PosTileModalProps {
  visible: boolean
  onClose: () => void
  onSave: (tile: PosTile) => void
  /** Called with the tile when the camera or the library opens, and with null when it has answered. */
  onTaking?: (tile: PosTile | null) => void
  initialImageUri?: string | null
  initialColor?: string | null
  initialLabel?: string
}

const TABS = [
  { value: 'image', label: 'Image' },
  { value: 'colour', label: 'Colour' },
]

/** Edits a copy of its owner's tile, taken afresh at each opening. It stores nothing. */
export function PosTileModal({
  visible,
  onClose,
  onSave,
  onTaking,
  initialImageUri = null,
  initialColor = null,
  initialLabel = '',
}: PosTileModalProps) {
  const start = {
    imageUri: initialImageUri,
    color: initialColor,
    label: initialLabel,
    tab: initialColor && !initialImageUri ? 'colour' : 'image',
  }
  const [{ tab, ...tile }, setDraft] = useFreshState(JSON.stringify([visible, start]), start)
  const [isTaking, setTaking] = useState(false)
  const [pickedFiles, setPickedFiles] = useState<PickedFile[]>([])
  if (!visible) return null

  const change = (changes: Partial<typeof start>) => setDraft((draft) => ({ ...draft, ...changes }))
  function takePicture(file: PickedFile) {
    setPickedFiles((files) => [...files, file])
    change({ imageUri: file.uri, color: null, tab: 'image' })
  }
  const edited = () => {
    const pickedFile = pickedFiles.find(({ uri }) => uri === tile.imageUri)
    return { ...tile, label: tile.label.trim(), pickedFile }
  }
  function handleSave() {
    onSave(edited())
    onClose()
  }

  return (
    <FloatingModal
      visible
      title="Edit POS tile"
      confirmDisabled={isTaking}
      onClose={onClose}
      onConfirm={handleSave}
    >
      <Page>
        <TilePreview {...tile} />
        <TextField label="Tile label" value={tile.label} onChangeText={(label) => change({ label })} />
        <Segments choices={TABS} value={tab} onChange={(next) => change({ tab: next })} />
        {tab === 'image' ? (
          <ImageActions
            hasImage={Boolean(tile.imageUri)}
            onBusy={(isBusy) => {
              setTaking(isBusy)
              onTaking?.(isBusy ? edited() : null)
            }}
            onPicked={takePicture}
            onRemove={() => change({ imageUri: null })}
          />
        ) : (
          <Swatches chosen={tile.color} onChoose={(color) => change({ color, imageUri: null })} />
        )}
      </Page>
    </FloatingModal>
  )
}
