/*
 * Offers rows for choosing, taking and removing a picture, and reports the outcome to the parent
 * without keeping anything. Library and camera share `pickImage`, which differs only in the source
 * it asks for.
 */
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { showAlert } from '@/services/platform/device/alert'
import { pickPicture } from '@/services/platform/device/pictures'
import type { PickedFile, PictureRequest } from '@/types/files'

interface ImageActionsProps {
  hasImage: boolean
  /** True until the picture is there, or none was chosen: a photo takes a moment. */
  onBusy: (isBusy: boolean) => void
  onPicked: (file: PickedFile) => void
  onRemove: () => void
}

export function ImageActions({ hasImage, onBusy, onPicked, onRemove }: ImageActionsProps) {
  async function pickImage(source: PictureRequest['source']) {
    onBusy(true)
    try {
      const picked = await pickPicture({ source })
      // The refusal is a string and so truthy; it must be sorted out before the file is passed on.
      // An empty result, when nothing was chosen, stays silent.
      if (picked === 'refused') showAlert('Permission Denied', 'Permission required to access camera/library')
      else if (picked) onPicked(picked)
    } catch (error) {
      console.error('[PosTileModal] Error picking image:', error)
      showAlert('Picture not taken', 'It could not be read. Please choose another one.')
    }
    // Reached after success, refusal and error alike, because the catch does not throw again. A
    // picked file has been handed over by then.
    onBusy(false)
  }

  return (
    <Section rows>
      <SettingRow icon="images-outline" title="Choose from library" onPress={() => pickImage('library')} />
      <SettingRow icon="camera-outline" title="Take a photo" onPress={() => pickImage('camera')} />
      <SettingRow
        icon="trash-outline"
        tone="danger"
        title="Remove image"
        disabled={!hasImage}
        onPress={onRemove}
      />
    </Section>
  )
}
