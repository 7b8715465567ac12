import { skipToken, useQuery } from '@tanstack/react-query'

import { teamService } from '@/services/domain/team-service'
import { teamQueryKeys } from '@/services/platform/query-keys'
import { useTeamStore } from '@/store/useTeamStore'
import type { ClockSession } from '@/types/team'

// These copy what they load into the team store, but not after a cancelled load: its answer may be for the previous
// location or account.

const MINUTE = 60_000
const store = useTeamStore.getState

/** Those of the current location, the owner among them. */
export const useTeamMembers = () =>
  useQuery({
    queryKey: teamQueryKeys.members(),
    staleTime: 5 * MINUTE,
    gcTime: 10 * MINUTE,
    async queryFn({ signal }) {
      const loaded = await teamService.getTeamMembers()
      const teamMembers = loaded.length > 0 ? loaded : store().teamMembers
      if (!signal.aborted) useTeamStore.setState({ teamMembers, lastSynced: new Date() })
      return teamMembers
    },
  })

/** The highest level first. */
export const useJobRoles = () =>
  useQuery({
    queryKey: teamQueryKeys.jobRoles(),
    staleTime: 10 * MINUTE,
    gcTime: 30 * MINUTE,
    async queryFn({ signal }) {
      const loaded = await teamService.getJobRoles()
      const jobRoles = loaded.length > 0 ? loaded : store().jobRoles
      if (!signal.aborted) store().setJobRoles(jobRoles)
      return jobRoles
    },
  })

export const useTeamMember = (id: string | null | undefined) =>
  useQuery({
    queryKey: teamQueryKeys.member(id),
    staleTime: 5 * MINUTE,
    gcTime: 10 * MINUTE,
    queryFn: id ? () => teamService.getTeamMemberById(id) : skipToken,
  })

async function findMemberOf(session: ClockSession | null) {
  const id = session?.team_member_id
  if (!id) return null
  return session.team_member ?? store().getTeamMemberById(id) ?? teamService.getTeamMemberById(id)
}

/** Makes the session's member the operator. */
export const useCurrentSessionQuery = () =>
  useQuery({
    queryKey: teamQueryKeys.currentSession(),
    staleTime: 2 * MINUTE,
    gcTime: 5 * MINUTE,
    refetchInterval: 5 * MINUTE,
    async queryFn({ signal }) {
      const session = await teamService.getCurrentActiveSession()
      const member = await findMemberOf(session)
      if (!signal.aborted) store().setActiveTeamContext(session, member)
      return session
    },
  })

/** Nothing is left to do: the reads above keep the team fresh. */
export const useTeamDataSync = (): void => undefined
