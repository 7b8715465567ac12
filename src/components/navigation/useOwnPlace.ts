import { router, useSegments } from 'expo-router'
import { useEffect, useEffectEvent } from 'react'

import { SALE_SCREEN } from '@/constants/routes'
import { useCurrentTeamMember, useIsClockGateLocked } from '@/store/useTeamStore'

import { mayOpen, type Operator } from './offer'

/** Leads a new operator to the sale screen if they may not open what was left open. */
export function useOwnPlace(tab: string, operator: Operator): void {
  const segments: string[] = useSegments()
  const isOverTabs = !segments.includes('(tabs)')
  const memberId = useCurrentTeamMember()?.id
  const isLocked = useIsClockGateLocked()

  const leave = useEffectEvent(() => {
    // A screen over the tabs belongs to the tab from which it was opened.
    if (mayOpen(`/${segments.join('/')}`, operator) && mayOpen(tab, operator)) return
    if (isOverTabs) router.dismissTo(SALE_SCREEN)
    else router.navigate(SALE_SCREEN)
  })
  useEffect(() => {
    if (!isLocked) leave()
  }, [memberId, isLocked])
}
