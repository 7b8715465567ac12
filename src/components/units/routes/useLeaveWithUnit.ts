import { useEffect, useRef } from 'react'

import { handleBack } from '@/services/domain/app-functions'
import { appEvents } from '@/services/platform/events'
import type { Unit } from '@/types/catalog'

/** Leaves the route once: a second tap, or a unit stored after it was left, must not close the form beneath too. */
export function useLeaveWithUnit(isAnnounced = true) {
  const isOpen = useRef(false)
  useEffect(() => {
    isOpen.current = true
    return () => void (isOpen.current = false)
  }, [])

  return (unit: Unit) => {
    if (!isOpen.current) return
    isOpen.current = false
    if (isAnnounced) appEvents.emit('UNIT_SELECTED_EVENT', unit)
    handleBack()
  }
}
