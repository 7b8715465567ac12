import { fromDeviceRow } from '@/services/domain/payments/stored-payments'
import { groupsOf } from '@/services/domain/reports/values'
import { requireUserId } from '@/services/domain/shared/backend-reads'
import { amongIds, type Condition } from '@/services/domain/shared/scope'
import type { Row } from '@/services/platform/database/rows'
import { awaitsMoney } from '@/services/platform/database/schema/sales'
import { writeTransaction } from '@/services/platform/database/transaction'
import type { TransactionLine, TransactionRecord, TransactionScope } from '@/types/transaction'

import { parsePaymentItemModifiers } from './line-modifiers'
import { enrichPaymentsWithTeamMembers } from './payment-team-member'

// This device has every sale that it has made, so each read here needs an index. A failed read throws: an empty list
// would make a cashier ring up a waiting sale again.

async function listDeviceSales(
  { where, values }: Condition,
  { teamMemberId, locationId }: TransactionScope,
): Promise<TransactionRecord[]> {
  const userId = await requireUserId()
  const records = await writeTransaction(async (tx) => {
    const rows = await tx.all<Row>(
      `SELECT * FROM payments
       WHERE ${where} AND user_id = ? AND (? IS NULL OR team_member_id = ?)
         AND (? IS NULL OR coalesce(location_id, '') IN ('', ?))
       ORDER BY created_at DESC, id DESC`,
      [...values, userId, teamMemberId, teamMemberId, locationId, locationId],
    )
    const ofRows = amongIds(
      'line.payment_id',
      rows.map(({ id }) => String(id)),
    )
    const lines = await tx.all<TransactionLine & { payment_id: string }>(
      `SELECT line.*, item.name AS itemName, variation.name AS variationName,
         item.image_url AS itemImage, item.tile_color AS itemTileColor
       FROM payment_items line
       LEFT JOIN pos_items item ON item.id = line.item_id
       LEFT JOIN pos_variations variation ON variation.id = line.variation_id
       WHERE ${ofRows.where} ORDER BY line.rowid`,
      ofRows.values,
    )
    const parsed = lines.map((line) => ({ ...line, modifiers: parsePaymentItemModifiers(line.modifiers) }))
    const linesOf = groupsOf(parsed, (line) => line.payment_id)
    return rows.map((row) => ({ ...fromDeviceRow(row), items: linesOf.get(String(row.id)) ?? [] }))
  })
  return enrichPaymentsWithTeamMembers(records, false)
}

const unsent = "sync_status = 'pending'"

/** The sales that wait to be sent, newest first. */
export const listWaitingSales = (scope: TransactionScope) =>
  listDeviceSales({ where: unsent, values: [] }, scope)

/** The history without a network: what waits to be sent, or for its money. */
export function listUnsettledSales(scope: TransactionScope) {
  const ids = `SELECT id FROM payments WHERE ${unsent} UNION ALL SELECT id FROM payments WHERE ${awaitsMoney} = 1`
  return listDeviceSales({ where: `id IN (${ids})`, values: [] }, scope)
}

export const findDeviceSale = async (id: number, teamMemberId: string | null) =>
  (await listDeviceSales({ where: 'id = ?', values: [id] }, { teamMemberId, locationId: null }))[0] ?? null
