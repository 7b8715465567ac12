import { useCurrentSession, useCurrentTeamMember } from '@/store/useTeamStore'

import { useCurrentSessionQuery, useJobRoles, useTeamMembers } from './useTeam'
import {
  useAuthenticateWithPin,
  useClockIn,
  useClockOut,
  useCreateTeamMember,
  useDeleteTeamMember,
  useGenerateUniquePin,
  useToggleTeamMemberStatus,
  useUpdateTeamMember,
} from './useTeamWrites'

/** The team's reads and writes in one record. */
export function useTeamManagement() {
  const members = useTeamMembers()
  const roles = useJobRoles()
  const session = useCurrentSessionQuery()
  const create = useCreateTeamMember()
  const update = useUpdateTeamMember()
  const remove = useDeleteTeamMember()
  const toggle = useToggleTeamMemberStatus()
  const clockIn = useClockIn()
  const clockOut = useClockOut()
  const authenticate = useAuthenticateWithPin()
  const generatePin = useGenerateUniquePin()

  return {
    teamMembers: members.data ?? [],
    jobRoles: roles.data ?? [],
    currentTeamMember: useCurrentTeamMember(),
    currentSession: useCurrentSession(),

    isLoadingTeamMembers: members.isLoading,
    isLoadingJobRoles: roles.isLoading,
    isLoadingCurrentSession: session.isLoading,
    teamMembersError: members.error,
    jobRolesError: roles.error,
    currentSessionError: session.error,
    refetchTeamMembers: members.refetch,
    refetchJobRoles: roles.refetch,
    refetchCurrentSession: session.refetch,

    createTeamMember: create.mutateAsync,
    updateTeamMember: update.mutateAsync,
    deleteTeamMember: remove.mutateAsync,
    toggleTeamMemberStatus: toggle.mutateAsync,
    clockIn: clockIn.mutateAsync,
    clockOut: clockOut.mutateAsync,
    authenticateWithPin: authenticate.mutateAsync,
    generateUniquePin: generatePin.mutateAsync,

    isCreatingTeamMember: create.isPending,
    isUpdatingTeamMember: update.isPending,
    isDeletingTeamMember: remove.isPending,
    isTogglingStatus: toggle.isPending,
    isClockingIn: clockIn.isPending,
    isClockingOut: clockOut.isPending,
    isAuthenticating: authenticate.isPending,
    isGeneratingPin: generatePin.isPending,
  }
}
