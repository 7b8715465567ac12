import type { Query } from '@tanstack/react-query'

import { getItemIdsWithModifiers } from '@/services/domain/modifier-service'
import { followChanges } from '@/services/platform/change-feed'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'

const { modifiers } = queryKeys
const TABLES = ['pos_modifier_groups', 'pos_modifier_options', 'pos_item_modifier_groups'] as const

/** To read those of an open item again would clear what the cashier has chosen. */
const isNoItems = ({ queryKey }: Query) => !('itemId' in Object(queryKey[2]))

/**
 * A deposit that somebody puts on an item is asked for here from then on, and options have their new prices at the next
 * opening. Gives the function that ends this.
 */
export const followModifiers = (userId: string): (() => void) =>
  followChanges({
    name: `modifiers-${userId}`,
    tables: TABLES.map((table) => ({ table, filter: `user_id=eq.${userId}` })),
    async onBurst({ changes }) {
      const queryKey = modifiers.all()
      await queryClient.invalidateQueries({ queryKey, refetchType: 'none' })
      // Brings the device's copies up to date, too: the next opening reads from them.
      await queryClient.fetchQuery({
        queryKey: modifiers.list({ itemIdsWithModifiers: true }),
        queryFn: getItemIdsWithModifiers,
      })
      if (changes.length === 0) return
      queryClient.removeQueries({ queryKey, type: 'inactive' })
      await queryClient.refetchQueries({ queryKey, type: 'active', stale: true, predicate: isNoItems })
    },
  })
