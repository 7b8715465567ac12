import { followChanges } from '@/services/platform/change-feed'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'

const { modifiers } = queryKeys
const TABLES = ['pos_modifier_groups', 'pos_modifier_options', 'pos_item_modifier_groups'] as const

/** A deposit that somebody puts on an item is asked for here from then on. Gives the function that ends this. */
export const followModifiers = (userId: string): (() => void) =>
  followChanges({
    name: `modifiers-${userId}`,
    tables: TABLES.map((table) => ({ table, filter: `user_id=eq.${userId}` })),
    async onBurst() {
      // Groups are read again at their next opening: in an open sheet that would clear what the cashier has chosen.
      await queryClient.invalidateQueries({ queryKey: modifiers.all(), refetchType: 'none' })
      await queryClient.invalidateQueries({ queryKey: modifiers.list({ itemIdsWithModifiers: true }) })
    },
  })
