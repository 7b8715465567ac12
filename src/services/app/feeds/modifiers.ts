import type { Query } from '@tanstack/react-query'

import { fetchItemIdsWithModifiers, getModifierGroups } from '@/services/domain/modifier-service'
import { followChanges } from '@/services/platform/change-feed'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'

const { modifiers } = queryKeys
const LINKS = 'pos_item_modifier_groups'
const TABLES = ['pos_modifier_groups', 'pos_modifier_options', LINKS] as const

const isOf =
  (filter: string) =>
  ({ queryKey }: Query) =>
    filter in Object(queryKey[2])
const hasLinks = isOf('itemIdsWithModifiers')
const isOfItem = isOf('itemId')

const links = {
  queryKey: modifiers.list({ itemIdsWithModifiers: true }),
  queryFn: fetchItemIdsWithModifiers,
  staleTime: 0,
}

async function renewLinks(): Promise<void> {
  // A read under way may miss the change: another follows it.
  if (queryClient.isFetching(links) > 0) await queryClient.fetchQuery(links).catch(() => undefined)
  await queryClient.fetchQuery(links)
}

/**
 * Follows changes of other registers: an item asks for its new options, such as a deposit, and shows new prices when it
 * is next opened. Returns the function that stops this.
 */
export const followModifiers = (userId: string): (() => void) =>
  followChanges({
    name: `modifiers-${userId}`,
    tables: TABLES.map((table) => ({ table, filter: `user_id=eq.${userId}` })),
    async onBurst({ changes, mayHaveMissed }) {
      const groups = { queryKey: modifiers.all(), predicate: (query: Query) => !hasLinks(query) }
      await queryClient.invalidateQueries({ ...groups, refetchType: 'none' })
      // Both renew the device's copies, which the next opening reads. There may be as many links as items, so they are
      // read only when they have changed.
      if (mayHaveMissed || changes.some(({ table }) => table === LINKS)) await renewLinks()
      else await getModifierGroups(true)
      if (changes.length === 0) return
      queryClient.removeQueries({ ...groups, type: 'inactive' })
      // Not the options of an open item: that would clear what the cashier has chosen.
      const isShownElsewhere = (query: Query) => !isOfItem(query)
      await queryClient.refetchQueries({
        ...groups,
        type: 'active',
        stale: true,
        predicate: isShownElsewhere,
      })
    },
  })
