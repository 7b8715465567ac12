import type { ClockSession, ShiftLog, TeamMember } from '@/types/team'

/** Who works at this register. Held in memory only. */
export interface Operator {
  currentSession: ClockSession | null
  currentTeamMember: TeamMember | null
  /** What sales of the session point to. */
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
