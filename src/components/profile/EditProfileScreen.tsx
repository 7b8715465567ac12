import { useIsFocused } from 'expo-router'

import { FormSheet } from '@/components/ui/form/FormSheet'
import { Screen } from '@/components/ui/screen/Screen'
import { handleBack } from '@/services/domain/app-functions'
import type { EditableProfile } from '@/services/domain/profile-service/editing'

import { DetailFields } from './editor/DetailFields'
import { LogoField } from './editor/LogoField'
import { StoredProfile } from './editor/StoredProfile'
import { useProfileEditor } from './editor/useProfileEditor'

const TITLE = 'Edit Profile'

export function EditProfileScreen({ isShort = false }: { isShort?: boolean }) {
  return (
    <StoredProfile
      frame={(standIn) => (
        <Screen title={TITLE} onClose={handleBack}>
          {standIn}
        </Screen>
      )}
    >
      {(stored) => <ProfileForm stored={stored} isShort={isShort} />}
    </StoredProfile>
  )
}

/** The editor without the logo. A tab stays mounted when it is left; its form must not. */
export function ShortProfileScreen() {
  // Rendering nothing unmounts the form, so coming back opens a new one instead of old typing.
  return useIsFocused() ? <EditProfileScreen isShort /> : null
}

function ProfileForm({ stored, isShort }: { stored: EditableProfile; isShort: boolean }) {
  // Saving and closing both end in handleBack, so either way the screen is left.
  const editor = useProfileEditor(stored, { announcesSave: !isShort, onSaved: handleBack })
  return (
    <FormSheet
      frame="screen"
      title={TITLE}
      saveLabel="Save Changes"
      cancelLabel={isShort ? 'Cancel' : undefined}
      form={editor.form}
      onSave={editor.onSubmit}
      onClose={handleBack}
    >
      <DetailFields editor={editor} withIcons={isShort} />
      {!isShort && <LogoField editor={editor} />}
    </FormSheet>
  )
}
