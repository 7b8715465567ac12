import { useAuth } from '@/hooks/useAuth'
import { useCurrentTeamMember, useTeamStore } from '@/store/useTeamStore'

import type { Viewer } from './rules'

export function useViewer(): Viewer {
  const userId = useAuth().user?.id
  const member = useCurrentTeamMember()
  const seesAll = useTeamStore((team) => team.canAccessAllData() || team.canViewAllTickets())
  return { ownerId: member?.business_owner_id ?? userId, memberId: member?.id, seesAll }
}
