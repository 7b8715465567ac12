/*
 * Puts together the form of a team member and guards its save. The caller owns the form state and
 * the write; a missing `member` makes it a new one, which picks the texts, the fields and the
 * right that is asked for. Two locks work apart from each other: the owner's record keeps its PIN
 * and activity, and a member whom the operator may not rule has the PIN hidden and the e-mail
 * address and activity closed. A save passes the validation first, then the rights, and only then
 * reaches `write`.
 */
import { type UseFormReturn, useWatch } from 'react-hook-form'

import { Avatar } from '@/components/ui/Avatar'
import { FormField } from '@/components/ui/form/FormField'
import { FormSheet } from '@/components/ui/form/FormSheet'
import type { EditOf } from '@/components/ui/form/useFormFlow'
import { SwitchField } from '@/components/ui/form/SwitchRow'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { Notice } from '@/components/ui/Notice'
import { Section } from '@/components/ui/screen/Section'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { useJobRoles } from '@/hooks/queries/useTeam'
import { isAccountOwner } from '@/services/domain/team-owner'
import { showAlert } from '@/services/platform/device/alert'
import type { TeamMember } from '@/types/team'
import { reasonOf } from '@/utils/errors'
import { formatTeamMemberName } from '@/utils/names'

import { useTeamRights } from '../useTeamRights'
import { DepartmentField } from './DepartmentField'
import { PersonalFields } from './PersonalFields'
import { PinField } from './PinField'
import { RoleField } from './RoleField'
import { type MemberFormValues, validateForm } from './values'

/**
 * `save` and `saving` are the two labels of the same button. `failed` goes to `reasonOf` together
 * with the error of a write.
 */
export const TEXTS = {
  new: {
    title: 'New team member',
    save: 'Create team member',
    saving: 'Creating...',
    failed: 'Failed to create team member.',
  },
  edit: {
    title: 'Edit team member',
    save: 'Update team member',
    saving: 'Updating...',
    failed: 'Failed to update team member.',
  },
}

export interface MemberFormFrame {
  /** A screen of its own, or a part of one. */
  presentation?: 'overlay' | 'embedded'
  onClose: () => void
}

interface MemberFormProps extends MemberFormFrame {
  form: UseFormReturn<MemberFormValues>
  /** The stored one. */
  member?: TeamMember
  isSaving: boolean
  /**
   * May reject: `save` turns that into an alert and gives `false`.
   */
  write: (values: MemberFormValues, edit: EditOf<MemberFormValues>) => Promise<unknown>
  onSaved: () => void
}

/** A team member's fields, for a new one and for a stored one. */
export function MemberForm(props: MemberFormProps) {
  const { form, member, presentation, isSaving, write, onSaved, onClose } = props
  const { control } = form
  const rights = useTeamRights()
  const roles = useJobRoles()
  // Watched in the form and not read from `member`, so the role's name follows a choice before it
  // is saved.
  const roleId = useWatch({ control, name: 'job_role_id' })
  // The PIN, role and activity of this one are fixed.
  const isOwnerRecord = isAccountOwner(member)
  // A new member has no rights yet that the operator could lack, so nothing is closed on that
  // account.
  const canRule = !member || rights.canRule(member)
  // Undefined while the roles are not read or none is chosen; `Identity` then says "Select role".
  // The owner's name for it does not wait for the roles.
  const roleName = isOwnerRecord ? 'Owner' : roles.data?.find(({ id }) => id === roleId)?.name
  const isNew = !member
  const texts = TEXTS[isNew ? 'new' : 'edit']

  // Gives `false` when the values are wrong, the right is missing or the write fails, and
  // otherwise whatever `write` resolves to.
  async function save(values: MemberFormValues, edit: EditOf<MemberFormValues>) {
    // The second argument lets the owner's record keep the reserved PIN, which is refused for
    // everybody else.
    const problem = validateForm(values, isOwnerRecord)
    if (problem) {
      showAlert('Validation Error', problem)
      return false
    }
    // Comes after the validation, so a PIN of three digits is reported before a missing right, and
    // before `write`, so a refusal sends nothing.
    if (!(isNew ? rights.mayCreate() : rights.mayEdit())) return false
    // The error ends here. Without the catch the rejection would go on to the form sheet, and no
    // alert would name the reason.
    return write(values, edit).catch((error: unknown) => {
      showAlert('Error', reasonOf(error, texts.failed))
      return false
    })
  }

  return (
    <FormSheet
      form={form}
      frame={presentation === 'embedded' ? 'panel' : 'screen'}
      title={texts.title}
      saveLabel={isSaving ? texts.saving : texts.save}
      onSave={save}
      onSaved={onSaved}
      onClose={onClose}
    >
      <Identity form={form} isNew={isNew} roleName={roleName} />
      {!isOwnerRecord && !canRule && (
        <Notice text="Only somebody with all the rights of this member can change the PIN, the role, the e-mail address and the activity." />
      )}
      {isOwnerRecord && (
        <Notice text="This is the business owner account. Name and contact details sync with your profile, and the owner PIN is changed under Settings, Security." />
      )}
      <PersonalFields control={control} isEmailLocked={!canRule} />
      <Section title="Role & access">
        <RoleField
          control={control}
          roles={roles}
          roleName={roleName}
          isLocked={member !== undefined && !rights.canChangeRole(member)}
        />
        <DepartmentField control={control} />
        {!isNew && (
          <FormField
            control={control}
            name="location"
            label="Location"
            placeholder="Enter work location"
            autoCapitalize="words"
          />
        )}
      </Section>
      <Section title="Security">
        <PinField form={form} isNew={isNew} isLocked={isOwnerRecord} isHidden={!canRule} />
      </Section>
      <Section rows>
        <SwitchField
          control={control}
          name="is_active"
          title="Active"
          subtitle={
            isOwnerRecord
              ? 'The business owner account is always active.'
              : 'Inactive members cannot sign in to the POS.'
          }
          disabled={isOwnerRecord || !canRule}
        />
      </Section>
    </FormSheet>
  )
}

interface IdentityProps extends Pick<MemberFormProps, 'form'> {
  isNew: boolean
  roleName?: string
}

/**
 * The head of the form: avatar, name, role and, for a stored member, the activity.
 */
function Identity({ form, isNew, roleName }: IdentityProps) {
  // Watches just these three fields, so the head follows the typing and shows what would be saved,
  // not what is stored.
  const [preferred_name, last_name, isActive] = useWatch({
    control: form.control,
    name: ['preferred_name', 'last_name', 'is_active'],
  })
  const name = formatTeamMemberName({ preferred_name, last_name })
  // Takes the first character of the trimmed name: " ada" gives "A". An empty name has no first
  // character, so the default steps in, "+" for a new member and "?" for a stored one.
  const [letter = isNew ? '+' : '?'] = preferred_name.trim().toUpperCase()
  return (
    <Row>
      <Avatar square size={56} name={name} initials={letter} />
      <Column fill gap="xs">
        <Label kind="heading" numberOfLines={2}>
          {name || 'Unnamed team member'}
        </Label>
        <Row gap="sm" wrap>
          <Label tone="muted" numberOfLines={1}>
            {roleName || 'Select role'}
          </Label>
          {!isNew && (
            <StatusBadge label={isActive ? 'Active' : 'Inactive'} tone={isActive ? 'success' : 'danger'} />
          )}
        </Row>
      </Column>
    </Row>
  )
}
