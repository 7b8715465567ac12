import { StatusBadge } from '@/components/ui/StatusBadge'
import { useCanEditInventory } from '@/store/useTeamStore'

/** Draws nothing for an operator who may edit. */
export function ViewOnlyBadge() {
  return useCanEditInventory() ? null : <StatusBadge icon="eye-outline" label="View Only" />
}
