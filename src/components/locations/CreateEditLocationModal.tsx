import { useState } from 'react'
import { useForm, useWatch } from 'react-hook-form'

import { FormSheet } from '@/components/ui/form/FormSheet'
import type { EditOf } from '@/components/ui/form/useFormFlow'
import { useSaveLocation } from '@/hooks/queries/useLocationWrites'
import { useAuth } from '@/hooks/useAuth'
import { useProfile } from '@/hooks/useProfile'
import { LocationService } from '@/services/domain/location-service'
import { showAlert } from '@/services/platform/device/alert'
import { randomUUID } from '@/services/platform/device/random'
import { useLocationStore } from '@/store/useLocationStore'
import type { Location } from '@/types/location'
import { isGone } from '@/utils/errors'
import { placeNameOf } from '@/utils/location-names'

import {
  findMissing,
  type LocationFormValues,
  suggestLocation,
  toFields,
  toLocationForm,
} from './form/location-form'
import { AddressFields, BasicFields, ContactFields } from './form/LocationFields'
import { useRequestSwitch } from './useLocationChoice'

interface CreateEditLocationModalProps {
  /** Null creates one. */
  location: Location | null
  onClose: () => void
  /** After a save, in place of `onClose`. */
  onSuccess?: () => void
}

/** Mounted only while it is open. */
export function CreateEditLocationModal({ location, onClose, onSuccess }: CreateEditLocationModalProps) {
  const userId = useAuth().user?.id
  const { profile } = useProfile()
  const [id] = useState(() => location?.id ?? randomUUID())
  const form = useForm({ defaultValues: toLocationForm(location ?? suggestLocation(profile)) })
  const { control } = form
  const [businessName, nickname] = useWatch({ control, name: ['business_name', 'nickname'] })
  const saveLocation = useSaveLocation()
  const requestSwitch = useRequestSwitch()

  const offerSwitch = (created: Location) =>
    showAlert(
      'Location Created Successfully!',
      `"${placeNameOf(created, useLocationStore.getState().locations)}" has been created. Would you like to switch to this location now?`,
      [
        { text: 'Stay Here', style: 'cancel' },
        { text: 'Switch Now', onPress: () => void requestSwitch(id) },
      ],
    )

  async function handleSubmit(values: LocationFormValues, edit: EditOf<LocationFormValues>) {
    if (!userId) return false
    // The service has logged the failed check. The save below tells the user.
    if (!(await LocationService.isNicknameUnique(values.nickname, userId, id).catch(() => true))) {
      form.setError('nickname', { message: 'This nickname is already in use' }, { shouldFocus: true })
      return false
    }
    const { loaded, changed } = edit(toFields)
    // The first location may be named otherwise than its business.
    const before = { ...loaded, name: location?.name }
    const saved = await saveLocation
      .mutateAsync({
        id,
        userId,
        fields: location ? null : toFields(values),
        edit: { loaded: before, changed },
      })
      .catch((error: unknown) => {
        if (isGone(error)) throw error
        return null
      })
    if (!saved) showAlert('Error', 'Failed to save location. Please try again.')
    else if (location) showAlert('Success', 'Location updated successfully')
    else offerSwitch(saved)
    return saved !== null
  }

  return (
    <FormSheet
      form={form}
      title="Location details"
      size="medium"
      saveLabel={saveLocation.isPending ? 'Saving...' : 'Save'}
      cannotSave={findMissing(businessName, nickname)}
      onSave={handleSubmit}
      onSaved={onSuccess}
      onClose={onClose}
    >
      <BasicFields control={control} />
      <AddressFields control={control} />
      <ContactFields control={control} />
    </FormSheet>
  )
}
