import type { ClockSession, ShiftLog, TeamMember } from '@/types/team'

/** Who works at this register. In memory only. */
export interface Operator {
  currentSession: ClockSession | null
  currentTeamMember: TeamMember | null
  /** Sales in the session refer to it. */
  currentShiftLog: ShiftLog | null
}

export function setOperator(
  operator: Operator,
  session: ClockSession | null,
  member: TeamMember | null,
  shiftLog: ShiftLog | null,
): void {
  operator.currentSession = session
  operator.currentTeamMember = member
  operator.currentShiftLog = shiftLog
}
