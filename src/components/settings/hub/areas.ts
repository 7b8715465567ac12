import type { RoutePath } from '@/constants/routes'

/** `route` is where a phone shows the area. */
const AREAS = [
  { id: 'checkout', title: 'Checkout', route: '/(auth)/(tabs)/settings/checkout' },
  { id: 'tickets', title: 'Tickets', route: '/(auth)/(tabs)/settings/tickets' },
  { id: 'hardware', title: 'Hardware', route: '/(auth)/hardware' },
  { id: 'security', title: 'Security', route: '/(auth)/(tabs)/settings/security' },
  { id: 'passkeys', title: 'Passkeys', route: '/(auth)/security' },
  { id: 'pos-policy', title: 'POS security & offline', route: '/(auth)/(tabs)/settings/pos-policy' },
  { id: 'account', title: 'Account', route: '/(auth)/(modals)/edit-profile' },
  { id: 'app-update', title: 'App update', route: '/(auth)/(tabs)/settings/app-update' },
] as const satisfies { id: string; title: string; route: RoutePath }[]

export type Area = (typeof AREAS)[number]
export type AreaId = Area['id']

const OPEN_TO_ALL: AreaId[] = ['hardware', 'app-update']

export const listAreas = (isRestricted: boolean, search: string): Area[] =>
  AREAS.filter(
    ({ id, title }) =>
      (!isRestricted || OPEN_TO_ALL.includes(id)) && title.toLowerCase().includes(search.toLowerCase()),
  )
