import { Image, StyleSheet } from 'react-native'

import { Button } from '@/components/ui/Button'
import { Field } from '@/components/ui/form/Field'
import { Label } from '@/components/ui/Label'
import { RADIUS } from '@/constants/layout'
import { pickFile } from '@/services/platform/device/files'
import type { PickedFile } from '@/types/files'

import { isPictureAddress } from './bills'

/** The address of the stored document, a picked one that saving has to upload, or none. */
export type Attachment = string | PickedFile | null

const DOCUMENT_TYPES = [
  'image/*',
  'application/pdf',
  'application/msword',
  'application/vnd.openxmlformats-officedocument.wordprocessingml.document',
]

export const AttachedPicture = ({ uri }: { uri: string }) => (
  <Image accessibilityLabel="Attachment" source={{ uri }} style={styles.picture} />
)

interface AttachmentFieldProps {
  value: Attachment
  onChange: (attachment: Attachment) => void
  isUploading: boolean
}

export function AttachmentField({ value, onChange, isUploading }: AttachmentFieldProps) {
  const file: PickedFile | null =
    typeof value === 'string' ? { uri: value, name: value.split('/').at(-1) ?? '' } : value
  const isPicture = file && (file.mimeType?.startsWith('image/') ?? isPictureAddress(file.name))
  const pick = () =>
    void pickFile(DOCUMENT_TYPES).then(
      (picked) => picked && onChange(picked),
      (error) => console.error('[Expenses] Attachment pick error:', error),
    )

  return (
    <Field label="Attachment (optional)">
      {isPicture && <AttachedPicture uri={file.uri} />}
      <Button
        compact
        variant="secondary"
        icon={file ? 'document-outline' : 'cloud-upload-outline'}
        label={file?.name || 'Attach file'}
        onPress={pick}
      />
      {file && <Button compact variant="text" label="Remove attachment" onPress={() => onChange(null)} />}
      {isUploading && <Label tone="muted">Uploading attachment...</Label>}
    </Field>
  )
}

const styles = StyleSheet.create({ picture: { width: '100%', height: 180, borderRadius: RADIUS.md } })
