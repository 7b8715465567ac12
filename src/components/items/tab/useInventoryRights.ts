import { useState } from 'react'

import {
  useCanCreateInventory,
  useCanEditInventory,
  useCanReadInventory,
  useIsClockGateLocked,
} from '@/store/useTeamStore'

function useRightBehindPad(isAllowed: boolean): boolean {
  const isLocked = useIsClockGateLocked()
  const [wasAllowed, setWasAllowed] = useState(isAllowed)
  if (!isLocked && wasAllowed !== isAllowed) setWasAllowed(isAllowed)
  return wasAllowed
}

/**
 * While a PIN is due nobody has a right, but behind the pad the tab stays as it was: a half-filled form or a running
 * import must still be there afterwards.
 */
export const useInventoryRights = () => ({
  canRead: useRightBehindPad(useCanReadInventory()),
  canCreate: useRightBehindPad(useCanCreateInventory()),
  canEdit: useRightBehindPad(useCanEditInventory()),
})
