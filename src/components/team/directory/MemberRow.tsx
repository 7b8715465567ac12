/*
 * Draws one member as a pressable row with an avatar, the name, and a line with role and email.
 * The account's own record stands out by "(You)", a coloured avatar and a shield; other rows get
 * an arrow on phones only.
 */
import { Avatar } from '@/components/ui/Avatar'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { usePalette } from '@/hooks/theme/usePalette'
import { isAccountOwner } from '@/services/domain/team-owner'
import type { TeamMember } from '@/types/team'
import { formatTeamMemberName } from '@/utils/names'

import { roleLabelOf } from './members'

interface MemberRowProps {
  member: TeamMember
  isSelected: boolean
  onPress: () => void
}

export function MemberRow({ member, isSelected, onPress }: MemberRowProps) {
  const { primary } = usePalette()
  const isTablet = useIsTablet()
  const isOwner = isAccountOwner(member)
  // Part of the title, so the mark is also in the accessibility label.
  const title = formatTeamMemberName(member) + (isOwner ? ' (You)' : '')
  const line = `${roleLabelOf(member)} • ${member.email || 'No email registered'}`
  // Takes the first character, "A" for "ada", and an empty string if the title is empty.
  const [letter = ''] = title.toUpperCase()
  return (
    <SettingRow
      title={title}
      accessibilityLabel={`${title}, ${line}`}
      note={
        <Label kind="caption" tone="muted" numberOfLines={1}>
          {line}
        </Label>
      }
      leading={<Avatar name={title} initials={letter} color={isOwner ? primary : undefined} />}
      trailing={
        isOwner ? (
          <Icon name="shield-checkmark" tone="primary" />
        ) : (
          !isTablet && <Icon name="chevron-forward" size={18} tone="muted" />
        )
      }
      isSelected={isTablet && isSelected}
      onPress={onPress}
    />
  )
}
