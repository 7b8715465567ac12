import { useLayoutEffect, useState } from 'react'

import { covers } from '@/services/domain/team-permissions/standing'
import { leaveQuestions } from '@/services/platform/device/alert-queue'
import { useCurrentTeamMember, useIsBusinessOwnerMode, useTeamStore } from '@/store/useTeamStore'

/**
 * Counts how often an operator with fewer rights has taken over the register: what was left open may need rights that
 * they lack. Pauses while nobody is at the register.
 */
export function useHandOvers(isResting: boolean): number {
  const member = useCurrentTeamMember()
  const role = useTeamStore((state) => state.getCurrentRole())
  const isOwner = useIsBusinessOwnerMode()
  const [last, setLast] = useState({ member, role, isOwner, count: 0 })

  if (!isResting && last.member?.id !== member?.id) {
    const keepsAll = isOwner || (!last.isOwner && covers({ member, role }, last))
    setLast({ member, role, isOwner, count: keepsAll ? last.count : last.count + 1 })
  }
  // Before the PIN pad goes and shows again what it has covered.
  useLayoutEffect(() => {
    if (last.count > 0) leaveQuestions()
  }, [last.count])
  return last.count
}
