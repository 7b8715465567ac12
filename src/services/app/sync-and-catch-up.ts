import { syncService } from '@/services/sync/sync-run'

import { catchUpCatalog, holdCatalogRefreshes } from './catalog-catch-up'

/** The sync run of a start, a resume or a reconnect: sends what waits, then reads the catalog at most once. */
export const syncAndCatchUp = (userId: string): Promise<boolean> =>
  holdCatalogRefreshes(() => syncService.syncDataForUser(userId, catchUpCatalog))
