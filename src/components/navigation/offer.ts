import { useShallow } from 'zustand/react/shallow'

import { isRestaurantLike } from '@/services/domain/profile-service/business-profile'
import { useUserProfile } from '@/store/useAppStore'
import { useTeamStore } from '@/store/useTeamStore'
import type { PermissionResource } from '@/types/team'

/** Who is offered a tab or a tile. Without any condition: everybody. */
export interface Conditions {
  /** The operator may read it. */
  requiredPermission?: PermissionResource
  restaurantOnly?: boolean
}

export interface Operator {
  isRestaurant: boolean
  readable: PermissionResource[]
}

export const isOffered = (
  { requiredPermission, restaurantOnly }: Conditions,
  { isRestaurant, readable }: Operator,
): boolean =>
  (!restaurantOnly || isRestaurant) && (!requiredPermission || readable.includes(requiredPermission))

const RESOURCES: PermissionResource[] = ['pos', 'team', 'reports', 'inventory', 'customers', 'settings']

/** Follows a change of operator, role or profile. */
export function useOperator(): Operator {
  const isRestaurant = isRestaurantLike(useUserProfile())
  const readable = useTeamStore(
    useShallow(({ hasPermission }) => RESOURCES.filter((resource) => hasPermission(resource, 'read'))),
  )
  return { isRestaurant, readable }
}
