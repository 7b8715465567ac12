/*
 * Shows one member read-only in three sections, with a button to edit for those who may. Names,
 * contacts and the role come straight from the member; the passcode and the workplace each need a
 * small rule of their own, kept in a component and a hook below. Missing texts appear as a dash.
 */
import { useState } from 'react'

import { nicknameOf } from '@/components/locations/location-texts'
import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { Page } from '@/components/ui/screen/Screen'
import { Section } from '@/components/ui/screen/Section'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { isBusinessOwnerTeamMember } from '@/services/domain/team-owner'
import { useCurrentLocation, useLocations } from '@/store/useLocationStore'
import { useCanEditTeam } from '@/store/useTeamStore'
import type { TeamMember } from '@/types/team'
import { formatTeamMemberName } from '@/utils/names'

import { HIDDEN_PIN } from '../pin'
import { PinEye } from '../PinEye'
import { useTeamRights } from '../useTeamRights'
import { roleLabelOf } from './members'

const NOTHING = '—'

export function MemberDetails({ member, onEdit }: { member: TeamMember; onEdit: () => unknown }) {
  const isTablet = useIsTablet()
  const canEdit = useCanEditTeam()
  // A business owner reads "Owner" as permission set whatever the role label says; the job title
  // above it keeps the label.
  const isOwner = isBusinessOwnerTeamMember(member)
  const role = roleLabelOf(member)
  const workplace = useWorkplace(member)
  const Heading = isTablet ? Row : Column

  return (
    <Page>
      <Heading>
        <Column fill={isTablet} gap="xs">
          <Label accessibilityRole="header" kind="title" numberOfLines={2}>
            {formatTeamMemberName(member)}
          </Label>
          <Label tone="muted">{role}</Label>
        </Column>
        {canEdit && <Button compact variant="secondary" icon="pencil" label="Edit Member" onPress={onEdit} />}
      </Heading>
      <Section rows title="Personal Info">
        <SettingRow title="Preferred name" value={member.preferred_name} />
        <SettingRow title="Last name" value={member.last_name || NOTHING} />
        <SettingRow title="Phone number" value={member.mobile_number || NOTHING} />
        <SettingRow title="Email address" value={member.email || NOTHING} />
      </Section>
      <Section rows title="Jobs & Compensation">
        <SettingRow title="Primary job title" value={role} />
        <SettingRow title="Hourly rate" value={NOTHING} />
      </Section>
      <Section rows title="Access Permissions">
        <SettingRow title="Permission set" value={isOwner ? 'Owner' : role} />
        <PasscodeRow key={member.id} member={member} />
        <SettingRow title="Assigned location" value={workplace} />
      </Section>
    </Page>
  )
}

/**
 * Keeps its own open state. The caller gives it the member's id as key, so choosing another member
 * mounts it anew and covers the passcode again.
 */
function PasscodeRow({ member }: { member: TeamMember }) {
  // Both are needed: the right to rule this member and a PIN to show. Without either there is no
  // eye button.
  const canSee = useTeamRights().canRule(member) && Boolean(member.pin_code)
  const [isOpen, setOpen] = useState(false)
  // The device's copy of a member has none.
  const hidden = member.pin_code ? HIDDEN_PIN : NOTHING
  // canSee is checked again on each render, so a passcode left open is covered once the operator
  // loses the right.
  return (
    <SettingRow
      title="Personal passcode"
      value={canSee && isOpen ? member.pin_code : hidden}
      actions={canSee && <PinEye isOpen={isOpen} onToggle={() => setOpen(!isOpen)} />}
    />
  )
}

/**
 * The current location is added because the list may lack it; if it is in both, the entry from the
 * list is found first. A business owner is not looked up at all and gets "All active locations"
 * even with a location_id.
 */
function useWorkplace(member: TeamMember): string {
  const current = useCurrentLocation()
  const places = [...useLocations(), ...(current ? [current] : [])]
  const place = !isBusinessOwnerTeamMember(member) && places.find(({ id }) => id === member.location_id)
  return place ? nicknameOf(place) : 'All active locations'
}
