import { importItems } from '@/services/app/item-import'
import { queryKeys } from '@/services/platform/query-keys'

import { useWrite } from './useWrite'

const { items, categories, departments } = queryKeys

/** The import has read the catalog itself. Only the lists with inactive rows are not part of that. */
export const useItemImport = () =>
  useWrite({
    write: importItems,
    refresh: [items, categories, departments].map((family) => family.list({ includeInactive: true })),
  })
