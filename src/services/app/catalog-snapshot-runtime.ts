import { commitCatalogSnapshot } from '@/services/platform/database/catalog-commit'
import type { CatalogCommitResult } from '@/types/catalog-snapshot'

import { publishCatalogSnapshot } from './catalog-publication'
import { refreshCatalogSnapshot } from '@/services/app/catalog-snapshot-service'

/** The one way to reload the catalog: from the backend into the local database and onto the screens. */
export const refreshAndPublishCatalogSnapshot = (
  userId: string,
  locationId: string,
): Promise<CatalogCommitResult> =>
  refreshCatalogSnapshot(userId, locationId, {
    commit: commitCatalogSnapshot,
    publish: publishCatalogSnapshot,
  })
