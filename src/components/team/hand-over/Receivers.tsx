/*
 * Offers the members who can take over as radio rows; the caller keeps the choice and passes it
 * back as `chosenId`. The state of the query shows only while there are no members to list, so a
 * failed read does not hide rows that are there.
 */
import { MemberAvatar } from '@/components/team/MemberAvatar'
import { CheckRow } from '@/components/ui/form/CheckRow'
import { Label } from '@/components/ui/Label'
import { type QueryState, QueryView } from '@/components/ui/list/QueryView'
import { Section } from '@/components/ui/screen/Section'
import type { TeamMember } from '@/types/team'
import { formatTeamMemberName } from '@/utils/names'

interface ReceiversProps {
  /**
   * Its data is not used, hence `unknown`: the rows come from `members`.
   */
  query: QueryState<unknown>
  members: TeamMember[]
  chosenId?: string
  onChoose: (id: string) => void
}

export const Receivers = ({ query, members, chosenId, onChoose }: ReceiversProps) => (
  <Section title="Hand over to" rows={members.length > 0}>
    {members.length > 0 ? (
      members.map((member) => (
        <CheckRow
          key={member.id}
          role="radio"
          title={formatTeamMemberName(member)}
          leading={<MemberAvatar member={member} />}
          isChecked={member.id === chosenId}
          onPress={() => onChoose(member.id)}
        />
      ))
    ) : (
      <QueryView query={query}>
        {() => <Label tone="muted">No other team members available.</Label>}
      </QueryView>
    )}
  </Section>
)
