/*
 * Joins two separate reads, the members and the job roles, with the signed-in account into one
 * list and one query state. Data and waiting follow the members alone, so the list can appear
 * before the roles have come, while an error of either read counts. A change event reads both
 * again.
 */
import { useEffect, useEffectEvent } from 'react'

import type { QueryState } from '@/components/ui/list/QueryView'
import { useJobRoles, useTeamMembers } from '@/hooks/queries/useTeam'
import { useAuth } from '@/hooks/useAuth'
import { useProfile } from '@/hooks/useProfile'
import { showAlert } from '@/services/platform/device/alert'
import { appEvents } from '@/services/platform/events'
import type { TeamMember } from '@/types/team'

import { completeOwner, withRole } from './members'

/** The members as the team screen shows them. */
export function useDirectory(): QueryState<TeamMember[]> {
  const members = useTeamMembers()
  const roles = useJobRoles()
  const account = { ...useProfile().profile, email: useAuth().user?.email }
  const error = members.error ?? roles.error
  const refetch = () => Promise.all([members.refetch(), roles.refetch()])

  // The effect subscribes once, so the effect event is what lets it call the refetch of the latest
  // render.
  const onChanged = useEffectEvent(() => void refetch())
  useEffect(() => appEvents.on('TEAM_MEMBER_CHANGED', () => onChanged()), [])

  // One alert, when both reads have ended.
  const failure = members.isFetching || roles.isFetching ? null : error
  // A new try sets `failure` to null in between, so a second failure alerts again.
  useEffect(() => {
    if (!failure) return
    console.error('Error loading team data:', failure)
    showAlert('Error', 'Failed to load team data. Please try again.')
  }, [failure])

  return {
    data: members.data?.map((member) => completeOwner(withRole(member, roles.data), account)),
    isPending: members.isPending,
    isError: error !== null,
    error,
    refetch,
  }
}
