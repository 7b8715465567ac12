import { useLocalSearchParams } from 'expo-router'
import { useRef } from 'react'

import { handleBack } from '@/services/domain/app-functions'

import { TeamMemberCreateModal } from './TeamMemberCreateModal'
import { TeamMemberEditModal } from './TeamMemberEditModal'

/** After a save a form says both that it has saved and that it is done. */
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
