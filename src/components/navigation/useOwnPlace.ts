import { router, usePathname, useSegments, type Href } from 'expo-router'
import { useEffect, useEffectEvent } from 'react'

import { useCurrentTeamMember, useIsClockGateLocked } from '@/store/useTeamStore'

import { MENU_TILES } from './menu-tiles'
import { isOffered, type Operator } from './offer'
import { TABS } from './tabs'

const SALE_SCREEN = '/(auth)/(tabs)' as Href

const ENTRIES = [
  ...TABS.map(({ name, requiredPermission }) => ({ path: `/${name}`, requiredPermission })),
  ...MENU_TILES.map(({ route, requiredPermission }) => ({
    path: route.replace(/\/\(\w+\)/g, ''),
    requiredPermission,
  })),
]

/** Whether one of the tabs and tiles that lead to the screen is open to the operator, or none leads there. */
function mayStay(path: string, operator: Operator): boolean {
  const entries = ENTRIES.filter((entry) => path === entry.path || path.startsWith(`${entry.path}/`))
  return (
    entries.length === 0 ||
    entries.some(({ requiredPermission }) => isOffered({ requiredPermission }, operator))
  )
}

/** Takes whoever signs in away from what the one before has left open, unless it is open to both. */
export function useOwnPlace(tab: string, operator: Operator): void {
  const path = usePathname()
  const isOverTabs = !(useSegments() as string[]).includes('(tabs)')
  const memberId = useCurrentTeamMember()?.id
  const isLocked = useIsClockGateLocked()

  const leave = useEffectEvent(() => {
    // A screen over the tabs belongs to the tab from which it was opened.
    if (mayStay(path, operator) && mayStay(`/${tab}`, operator)) return
    if (isOverTabs) router.dismissTo(SALE_SCREEN)
    else router.navigate(SALE_SCREEN)
  })
  useEffect(() => {
    if (!isLocked) leave()
  }, [memberId, isLocked])
}
