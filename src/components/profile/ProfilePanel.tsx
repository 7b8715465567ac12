import type { ReactNode } from 'react'
import { useFormState } from 'react-hook-form'

import { Button } from '@/components/ui/Button'
import { confirm } from '@/components/ui/confirm'
import { OpenForm } from '@/components/ui/form/OpenForm'
import { DISCARD } from '@/components/ui/form/useFormFlow'
import { Column } from '@/components/ui/layout'
import type { EditableProfile } from '@/services/domain/profile-service/editing'

import { DetailFields } from './editor/DetailFields'
import { LogoField } from './editor/LogoField'
import { StoredProfile } from './editor/StoredProfile'
import { useProfileEditor } from './editor/useProfileEditor'

interface ProfilePanelProps {
  /** Between the logo and the button that saves. */
  extra?: (isSaving: boolean) => ReactNode
}

/** The profile editor as a part of a page, which gives it its title and scrolls it. It stays after a save. */
export function ProfilePanel(props: ProfilePanelProps) {
  return <StoredProfile>{(stored) => <PanelForm stored={stored} {...props} />}</StoredProfile>
}

function PanelForm({ stored, extra }: ProfilePanelProps & { stored: EditableProfile }) {
  const editor = useProfileEditor(stored)
  const { isDirty } = useFormState({ control: editor.form.control })
  return (
    <Column gap="lg">
      <OpenForm
        title="Account"
        isSaving={editor.isSaving}
        mayLeave={async (question) => !isDirty || confirm({ ...DISCARD, ...question })}
      />
      <DetailFields editor={editor} />
      <LogoField editor={editor} />
      {extra?.(editor.isSaving)}
      <Button label="Save Changes" onPress={editor.form.handleSubmit(editor.onSubmit)} />
    </Column>
  )
}
