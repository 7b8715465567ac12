import { teamService } from '@/services/domain/team-service'
import { appEvents } from '@/services/platform/events'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys, teamQueryKeys } from '@/services/platform/query-keys'
import { useTeamStore } from '@/store/useTeamStore'
import type { JobRole, TeamMember } from '@/types/team'
import { isGone } from '@/utils/errors'

import { withSaved } from './shown-lists'
import { type RecordEdit, useWrite } from './useWrite'

const store = useTeamStore.getState

// Members and roles

/** Updates the store before the event: whoever hears it decides by the store's list whether to ask for a PIN. */
function announce(id: string, member?: TeamMember) {
  const others = store().teamMembers.filter((one) => one.id !== id)
  store().setTeamMembers(member ? [...others, member] : others)
  queryClient.setQueryData<TeamMember[]>(
    teamQueryKeys.members(),
    (shown) => shown && (member ? withSaved(shown, member) : shown.filter((one) => one.id !== id)),
  )
  appEvents.emit('TEAM_MEMBER_CHANGED')
}

const refresh = [teamQueryKeys.members(), queryKeys.departments.all()]
const afterSave = {
  refresh,
  onDone: (member: TeamMember) => announce(member.id, member),
  // Perhaps it was the role, which was deleted elsewhere.
  onFailed: () => void queryClient.invalidateQueries({ queryKey: teamQueryKeys.jobRoles() }),
}

export const useCreateTeamMember = () => useWrite({ write: teamService.createTeamMember, ...afterSave })

export const useUpdateTeamMember = () =>
  useWrite({
    write: ({ id, edit }: RecordEdit<typeof teamService.updateTeamMember>) =>
      teamService.updateTeamMember(id, edit).catch((error) => {
        if (isGone(error)) announce(id)
        throw error
      }),
    isRepeatable: true,
    ...afterSave,
  })

export const useToggleTeamMemberStatus = () =>
  useWrite({
    write: ({ id, isActive }: { id: string; isActive: boolean }) =>
      teamService.toggleTeamMemberStatus(id, isActive),
    isRepeatable: true,
    ...afterSave,
  })

export const useDeleteTeamMember = () =>
  useWrite({
    write: teamService.deleteTeamMember,
    isRepeatable: true,
    refresh,
    onDone: (_, id) => announce(id),
  })

export const useGenerateUniquePin = () => useWrite<void, string>({ write: teamService.generateUniquePin })

export const useCreateJobRole = () =>
  useWrite({
    write: teamService.createJobRole,
    refresh: [teamQueryKeys.jobRoles()],
    onDone: (role) =>
      queryClient.setQueryData<JobRole[]>(teamQueryKeys.jobRoles(), (roles = []) => [
        ...roles.filter(({ id }) => id !== role.id),
        role,
      ]),
  })

// The operator

/** No screen may show what the operator before has loaded. */
function forgetOperatorData() {
  for (const family of ['tickets', 'payments', 'transactions', 'reports']) {
    queryClient.removeQueries({ queryKey: [family] })
  }
}

interface ClockIn {
  teamMemberId: string
  location?: string
  notes?: string
  locationId?: string
}

export const useClockIn = () =>
  useWrite({
    async write({ teamMemberId, location, notes, locationId }: ClockIn) {
      const session = await teamService.clockIn(teamMemberId, location, notes, locationId)
      store().setActiveTeamContext(session, await teamService.getTeamMemberById(teamMemberId))
      return session
    },
    refresh: [teamQueryKeys.sessions()],
    onDone: forgetOperatorData,
  })

export const useClockOut = () =>
  useWrite({
    write: ({ sessionId, notes }: { sessionId: string; notes?: string }) =>
      teamService.clockOut(sessionId, notes),
    refresh: [teamQueryKeys.sessions()],
    onDone() {
      store().setActiveTeamContext(null, null)
      forgetOperatorData()
    },
  })

export const useAuthenticateWithPin = () =>
  useWrite({
    write: ({ pinCode, locationId }: { pinCode: string; locationId?: string }) =>
      teamService.authenticateWithPin(pinCode, locationId),
    isRepeatable: true,
    onDone(member) {
      if (member) store().setCurrentTeamMember(member)
    },
  })
