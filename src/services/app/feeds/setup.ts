import { runServerVerification } from '@/services/app/pos-policy-service/checks'
import { refreshBusiness } from '@/services/app/recovery/business'
import { refreshTables } from '@/services/domain/cart/ticket-caches'
import { listRecords } from '@/services/domain/table-service/records'
import { renewOperator } from '@/services/domain/team-service/clock-in'
import { followChanges } from '@/services/platform/change-feed'
import { appEvents } from '@/services/platform/events'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'

const STAFF_TABLES = ['team_members', 'job_roles'] as const
const TAX_TABLES = ['pos_taxes', 'pos_tax_items'] as const
const LOCATION_TABLES = [...TAX_TABLES, 'pos_tables', 'location_pos_policies'] as const

/** Reads inactive tables too: otherwise their old copies would still be offered offline. */
async function takeTables(): Promise<void> {
  await listRecords('tables', { includeInactive: true, isOnline: true })
  refreshTables()
  void queryClient.invalidateQueries({ queryKey: queryKeys.tables.all() })
}

async function takeStaff(userId: string): Promise<void> {
  await refreshBusiness(userId)
  await renewOperator()
}

/**
 * Keeps the staff and their rights, taxes, tables and the lock policy up to date: a register may stay open for weeks.
 * Returns the function that stops this.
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
