import { usePOSCart } from '@/hooks/usePOSCart'
import { showAlert } from '@/services/platform/device/alert'
import { useCurrentTeamMember, useIsOwner, useJobRoles } from '@/store/useTeamStore'

import { mayRemoveTicketLine } from '@/services/domain/team-permissions/ticket-line-removal'

/** Whether the operator may take the line away. One who may not is told. */
export function useRemovalGuard(): () => boolean {
  const ticketId = usePOSCart((cart) => cart.currentTicketId)
  const member = useCurrentTeamMember()
  const isOwner = useIsOwner()
  const roles = useJobRoles()
  return () => {
    if (!ticketId || mayRemoveTicketLine(member, isOwner(), roles)) return true
    showAlert('Permission required', 'Only managers or owners can remove items from an existing ticket.')
    return false
  }
}
