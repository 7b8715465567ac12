/** How far the start of the register has come. */
export type AppInitState =
  'initializing' | 'database-setup' | 'waiting-auth' | 'select-location' | 'loading-data' | 'ready' | 'error'

/** "cached" came from this device, "fresh" from the backend. */
export type DatasetStatus = 'missing' | 'cached' | 'fresh' | 'skipped'

export type StartupReadiness = Record<
  'profile' | 'categories' | 'departments' | 'items' | 'units' | 'discounts' | 'team' | 'customers',
  DatasetStatus
>
