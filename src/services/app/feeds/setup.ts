import { runServerVerification } from '@/services/app/pos-policy-service/checks'
import { refreshBusiness } from '@/services/app/recovery/business'
import { getTables } from '@/services/domain/table-service/tables'
import { renewOperator } from '@/services/domain/team-service/clock-in'
import { followChanges } from '@/services/platform/change-feed'
import { appEvents } from '@/services/platform/events'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'

const STAFF_TABLES = ['team_members', 'job_roles'] as const
const TAX_TABLES = ['pos_taxes', 'pos_tax_items'] as const
const LOCATION_TABLES = [...TAX_TABLES, 'pos_tables', 'location_pos_policies'] as const

/** With those that are gone, or their copies would still be offered offline. */
async function takeTables(): Promise<void> {
  await getTables(true)
  void queryClient.invalidateQueries({ queryKey: queryKeys.tables.all() })
}

async function takeStaff(userId: string): Promise<void> {
  await refreshBusiness(userId)
  await renewOperator()
}

/**
 * A register may stand open for weeks: whoever was dismissed or has lost a right elsewhere is refused from now on, the
 * register locks itself as the owner wants by now, the cart has today's taxes, and the tables are at hand when the
 * network goes. Gives the function that ends this.
 */
export const followSetup = (userId: string, locationId: string): (() => void) =>
  followChanges({
    name: `setup-${locationId}`,
    tables: [
      ...STAFF_TABLES.map((table) => ({ table, filter: `business_owner_id=eq.${userId}` })),
      ...LOCATION_TABLES.map((table) => ({ table, filter: `location_id=eq.${locationId}` })),
    ],
    async onBurst({ changes, mayHaveMissed }) {
      const concerns = (...tables: readonly string[]) =>
        mayHaveMissed || changes.some(({ table }) => tables.includes(table))
      if (concerns(...TAX_TABLES)) appEvents.emit('TAXES_CHANGED')
      await Promise.all([
        concerns(...STAFF_TABLES) && takeStaff(userId),
        concerns('pos_tables') && takeTables(),
        concerns('location_pos_policies') && runServerVerification({ userId, isOnline: true }),
      ])
    },
  })
