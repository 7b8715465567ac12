import { useState } from 'react'

import { useIsOnline } from '@/hooks/useIsOnline'
import {
  isPinRefusal,
  persistTicketActionPolicyCache,
  type TicketActionPolicyChange,
} from '@/services/domain/ticket-service/action-policy'
import { showAlert } from '@/services/platform/device/alert'
import { useCurrentLocation } from '@/store/useLocationStore'
import { useTicketActionPolicyStore } from '@/store/useTicketActionPolicyStore'
import { reasonOf } from '@/utils/errors'

export const ONLINE_ONLY = 'Location-wide override settings can only be changed while online.'

type Flags = Omit<TicketActionPolicyChange, 'locationId' | 'pin'>

/** A change of the location's policy waits for a PIN, which only the backend judges. */
export function usePolicyChange() {
  const isOnline = useIsOnline()
  const locationId = useCurrentLocation()?.id
  // The flipped flag alone: another register may have changed the others.
  const [pending, setPending] = useState<Flags | null>(null)
  const drop = () => setPending(null)

  /** False asks for another PIN. A failure that no other PIN would help is told, and ends the asking. */
  async function validatePolicyPin(pin: string): Promise<boolean> {
    if (!isOnline) showAlert('Internet Required', ONLINE_ONLY)
    else if (!locationId) showAlert('Error', 'Select a location first.')
    else {
      try {
        const { setPolicy } = useTicketActionPolicyStore.getState()
        const changed = await setPolicy({ ...pending, locationId, pin })
        await persistTicketActionPolicyCache({ locationId, ...changed })
      } catch (error) {
        if (isPinRefusal(error)) return false
        console.warn('[TicketDisplaySettings] Failed to change the policy:', error)
        showAlert('Error', reasonOf(error))
      }
    }
    return true
  }

  return {
    requestPolicyChange: setPending,
    pad: { visible: pending !== null, validateCode: validatePolicyPin, onSuccess: drop, onClose: drop },
  }
}
