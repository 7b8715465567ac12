import type { Href } from 'expo-router'
import { useShallow } from 'zustand/react/shallow'

import { findRight, type RoutePath } from '@/constants/routes'
import { isRestaurantLike } from '@/services/domain/profile-service/business-profile'
import { useUserProfile } from '@/store/useAppStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { PermissionResource } from '@/types/team'

/** A tab or a tile. It is offered to whoever may open its route. */
export interface Entry {
  route: Extract<RoutePath, Href>
  /** For a route that is open to all, but shows little without this right. */
  offeredWith?: PermissionResource
  restaurantOnly?: boolean
}

export interface Operator {
  isRestaurant: boolean
  readable: PermissionResource[]
}

export function mayOpen(route: string, { readable }: Operator): boolean {
  const right = findRight(route)
  return right === null || readable.includes(right)
}

export const isOffered = (
  { route, offeredWith, restaurantOnly }: Partial<Entry>,
  operator: Operator,
): boolean =>
  (!route || mayOpen(route, operator)) &&
  (!offeredWith || operator.readable.includes(offeredWith)) &&
  (!restaurantOnly || operator.isRestaurant)

const RESOURCES: PermissionResource[] = ['pos', 'team', 'reports', 'inventory', 'customers', 'settings']

/** Follows a change of operator, role or profile. */
export function useOperator(): Operator {
  const isRestaurant = isRestaurantLike(useUserProfile())
  const readable = useTeamStore(
    useShallow(({ hasPermission }) => RESOURCES.filter((resource) => hasPermission(resource, 'read'))),
  )
  return { isRestaurant, readable }
}
