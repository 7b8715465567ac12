import { useQuery } from '@tanstack/react-query'

import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import {
  archiveTax,
  createTax,
  getTaxes,
  getTaxItems,
  readTaxCopies,
  type TaxInput,
  updateTax,
} from '@/services/domain/tax-service'
import { appEvents } from '@/services/platform/events'
import { queryKeys } from '@/services/platform/query-keys'
import { queryClient, queryConfigs } from '@/services/platform/query-client'
import type { Edit } from '@/utils/changes'

import { useCatalogScope } from './catalog-list'
import { useWrite } from './useWrite'

/** The active taxes of the current location, and the items of those that are not for all. */
export function useTaxes(freshness?: { refetchOnMount: boolean }) {
  const { userId, locationId } = useCatalogScope()
  return useQuery({
    ...queryConfigs.semiStatic,
    ...freshness,
    queryKey: queryKeys.taxes.list({ userId, locationId }),
    queryFn: async () => {
      const [taxes, links] = await Promise.all([getTaxes(), getTaxItems()])
      return { taxes, links }
    },
    enabled: Boolean(userId && locationId),
  })
}

/** Shows a new tax at once, from this device's copies: an owner who does not see it adds it twice, and guests pay twice. */
async function showSaved<Saved>(saving: Promise<Saved>): Promise<Saved> {
  const saved = await saving
  try {
    // Other locations' lists stay in the cache.
    const queryKey = queryKeys.taxes.list({ locationId: getCurrentLocationId() })
    const [taxes, links] = await readTaxCopies()
    queryClient.setQueriesData({ queryKey }, { taxes, links })
  } catch (error) {
    console.warn('The taxes are shown once they are read again:', error)
  }
  return saved
}

const afterChange = { refresh: [queryKeys.taxes.all()], onDone: () => appEvents.emit('TAXES_CHANGED') }

/** `newId` is made once for each opened form: a new tax that is saved again is still stored once. */
export const useSaveTax = (newId: string) =>
  useWrite({
    write: ({ id, input, edit }: { id?: string; input: TaxInput; edit: Edit<TaxInput> }) =>
      showSaved(id ? updateTax(id, edit) : createTax(input, newId)),
    failure: 'Failed to save tax.',
    ...afterChange,
  })

export const useArchiveTax = () =>
  useWrite({
    write: (id: string) => showSaved(archiveTax(id)),
    failure: 'Failed to deactivate tax.',
    ...afterChange,
  })
