import { useLocalSearchParams } from 'expo-router'
import { useRef } from 'react'

import { handleBack } from '@/services/domain/app-functions'

import { TeamMemberCreateModal } from './TeamMemberCreateModal'
import { TeamMemberEditModal } from './TeamMemberEditModal'

/** After a save a form calls both of its handlers, but the route must be left once. */
function useLeaveOnce() {
  const hasLeft = useRef(false)
  return () => {
    if (hasLeft.current) return
    hasLeft.current = true
    handleBack()
  }
}

export function TeamMemberCreateScreen() {
  const leave = useLeaveOnce()
  return <TeamMemberCreateModal onMemberCreated={leave} onClose={leave} />
}

export function TeamMemberEditScreen() {
  const { memberId } = useLocalSearchParams<{ memberId?: string }>()
  const leave = useLeaveOnce()
  return <TeamMemberEditModal memberId={memberId} onMemberUpdated={leave} onClose={leave} />
}
