import type { FieldValues } from 'react-hook-form'

import { Avatar } from '@/components/ui/Avatar'
import { Button } from '@/components/ui/Button'
import { Row } from '@/components/ui/layout'
import { showAlert } from '@/services/platform/device/alert'
import { pickPicture } from '@/services/platform/device/pictures'
import type { PickedFile } from '@/types/files'
import { reasonOf } from '@/utils/errors'

import { type Binding, useBinding } from './binding'
import { Field, type FieldProps } from './Field'

/** The address of the stored picture, a picked one that saving has to upload (`uploadFile`), or none. */
export type Picture = string | PickedFile | null

interface ImageFieldProps<Values extends FieldValues> extends Binding<Values>, FieldProps {
  /** Its initials stand in for a missing picture. */
  subject?: string
  chooseLabel?: string
  removeLabel?: string
  /** Title and text of the alert when the app may not see the user's pictures. */
  refusal?: [string, string]
}

export function ImageField<Values extends FieldValues>({
  control,
  name,
  rules,
  subject = '',
  chooseLabel = 'Choose image',
  removeLabel = 'Remove image',
  refusal = ['Permission Denied', 'Allow access to your pictures to choose one.'],
  ...field
}: ImageFieldProps<Values>) {
  const { value, error, onChange } = useBinding({ control, name, rules })
  const picture = value as Picture

  async function choose() {
    try {
      const picked = await pickPicture()
      if (picked === 'refused') showAlert(...refusal)
      else if (picked) onChange(picked)
    } catch (failure) {
      showAlert('Error', reasonOf(failure))
    }
  }

  return (
    <Field {...field} error={error}>
      <Row wrap>
        <Avatar
          square
          size={72}
          name={subject}
          imageUrl={typeof picture === 'string' ? picture : picture?.uri}
        />
        {/* A browser does not always tell of a cancelled picker: the button must not wait for it. */}
        <Button
          compact
          variant="secondary"
          icon="image-outline"
          label={chooseLabel}
          onPress={() => void choose()}
        />
        {picture ? (
          <Button compact variant="danger" label={removeLabel} onPress={() => onChange(null)} />
        ) : null}
      </Row>
    </Field>
  )
}
