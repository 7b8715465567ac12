import { useState } from 'react'
import { useForm } from 'react-hook-form'

import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useWrite } from '@/hooks/queries/useWrite'
import { useIsShown } from '@/hooks/useIsShown'
import {
  type EditableProfile,
  logoAddressOf,
  LogoUploadError,
  type ProfileDetails,
  replaceLogo,
  saveProfileDetails,
} from '@/services/domain/profile-service/editing'
import { showAlert } from '@/services/platform/device/alert'
import { pickPicture } from '@/services/platform/device/pictures'
import { appEvents } from '@/services/platform/events'
import type { PickedFile } from '@/types/files'
import { changesBetween } from '@/utils/changes'

const announce = () => appEvents.emit('profile_updated', { timestamp: Date.now() })

const tellFailure = (error: Error) =>
  showAlert(error instanceof LogoUploadError ? 'Upload Failed' : 'Error', error.message)

async function pickLogoImage(): Promise<PickedFile | null> {
  try {
    const picked = await pickPicture({ quality: 0.9 })
    if (picked !== 'refused') return picked
    showAlert('Permission Denied', 'You need to grant gallery permission to select a logo')
  } catch (error) {
    console.error('[ProfileEditor] Error picking logo:', error)
    showAlert('Error', 'Failed to pick logo. Please try again.')
  }
  return null
}

interface EditorOptions {
  /** With false, the rest of the app shows the old profile until it is next read. */
  announcesSave?: boolean
  /** Called when the user has closed the alert that tells of the save. */
  onSaved?: () => void
}

export type ProfileEditor = ReturnType<typeof useProfileEditor>

/** The form and the logo of every profile editor. A logo is stored at once, the texts by `onSubmit`. */
export function useProfileEditor(
  stored: EditableProfile,
  { announcesSave = true, onSaved }: EditorOptions = {},
) {
  const may = usePermissionGuard('settings')
  const isShown = useIsShown()
  const form = useForm({ defaultValues: stored.details })
  const [logoPath, setLogoPath] = useState(stored.logoPath)

  const save = useWrite({
    write: (details: ProfileDetails) =>
      saveProfileDetails(changesBetween(form.formState.defaultValues as ProfileDetails, details)),
    onDone(_, details) {
      form.reset(details, { keepValues: true })
      if (announcesSave) announce()
      showAlert('Success', 'Profile updated successfully', [
        { text: 'OK', onPress: () => isShown() && onSaved?.() },
      ])
    },
    onFailed: tellFailure,
  })

  const logo = useWrite({
    write: (file: PickedFile | null) => replaceLogo(logoPath, file),
    onDone(path) {
      setLogoPath(path)
      announce()
      showAlert('Success', path ? 'Business logo updated.' : 'Business logo removed.')
    },
    onFailed: tellFailure,
  })

  return {
    form,
    logoAddress: logoPath && logoAddressOf(logoPath),
    isSaving: save.isPending,
    isChangingLogo: logo.isPending,

    /** Always false, for `FormSheet`: alerts tell the outcome, and the form stays open beneath them. */
    async onSubmit(details: ProfileDetails): Promise<false> {
      if (may('update')) await new Promise((onSettled) => save.mutate(details, { onSettled }))
      return false
    },

    async handleUploadLogo() {
      const file = may('update') && (await pickLogoImage())
      if (file) logo.mutate(file)
    },

    async handleRemoveLogo() {
      if (may('update')) await new Promise((onSettled) => logo.mutate(null, { onSettled }))
    },
  }
}
