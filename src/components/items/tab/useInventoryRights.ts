import { useState } from 'react'

import {
  useCanCreateInventory,
  useCanEditInventory,
  useCanReadInventory,
  useIsClockGateLocked,
} from '@/store/useTeamStore'

function useKeptBehindPad(isAllowed: boolean): boolean {
  const isLocked = useIsClockGateLocked()
  const [kept, setKept] = useState(isAllowed)
  if (!isLocked && kept !== isAllowed) setKept(isAllowed)
  return kept
}

/**
 * What the tab shows. While a PIN is due nobody has a right, but the pad covers the screen: a half-filled form, and
 * an import that outlasts the idle lock, must still be there afterwards.
 */
export const useInventoryRights = () => ({
  canRead: useKeptBehindPad(useCanReadInventory()),
  canCreate: useKeptBehindPad(useCanCreateInventory()),
  canEdit: useKeptBehindPad(useCanEditInventory()),
})
