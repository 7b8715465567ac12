import { forIdsInTurn } from '@/services/domain/shared/backend-reads'
import { isDeviceOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'

import { dataOf } from '@/services/domain/shared/catalog-copies'
import { logFailure } from '@/utils/errors'
import { changeLocally } from './local-changes'

interface ItemChange {
  ids: readonly string[]
  fields: { is_active: boolean } | { category_id: string | null }
  /** For the log. */
  failure: string
  thrownAs?: string
}

/** The changes share no item. They go to the backend, or offline to the outbox. True when the backend has them. */
async function changeItems(changes: readonly ItemChange[]): Promise<boolean> {
  const updated_at = new Date().toISOString()
  const isOnline = await isDeviceOnline()
  const send = ({ ids, fields, failure, thrownAs }: ItemChange) =>
    forIdsInTurn(ids, async (some) => {
      const update = supabase.from('pos_items').update({ ...fields, updated_at })
      dataOf(await update.in('id', some), failure, thrownAs)
    })
  if (isOnline) await Promise.all(changes.map(send))
  await changeLocally(
    changes.map(({ ids, fields }) => ({ table: 'pos_items', ids, fields: { ...fields, updated_at } })),
    isOnline,
  )
  return isOnline
}

export const softDeleteItem = (id: string): Promise<void> =>
  logFailure('Error in softDeleteItem:', async () => {
    console.log(`Soft deleting item: ${id}`)
    const isSent = await changeItems([
      {
        ids: [id],
        fields: { is_active: false },
        failure: 'Error soft deleting item:',
        thrownAs: 'Failed to soft delete item',
      },
    ])
    if (isSent) console.log('Item soft deleted successfully online.')
  })

/** For sale again, after a deactivation. */
export const activateItem = (id: string): Promise<boolean> =>
  logFailure('Error in activateItem:', () =>
    changeItems([{ ids: [id], fields: { is_active: true }, failure: 'Error activating item:' }]),
  )

/** False when it failed. */
export async function softDeleteItemsBulk(ids: readonly string[]): Promise<boolean> {
  console.log(`Soft deleting ${ids.length} items.`)
  try {
    const isSent = await changeItems([
      { ids, fields: { is_active: false }, failure: 'Error soft deleting items:' },
    ])
    if (isSent) console.log('Bulk soft delete successful online.')
    return true
  } catch (error) {
    console.error('Error in softDeleteItemsBulk:', error)
    return false
  }
}

/** False when it failed. Without a category, the assigned items lose theirs too. */
export async function updateItemCategoryBulk(
  categoryId: string | null,
  assigned: readonly string[],
  unassigned: readonly string[],
): Promise<boolean> {
  console.log(
    `Bulk updating items. Assigning ${assigned.length} to ${categoryId}. Unassigning ${unassigned.length}.`,
  )
  try {
    const isSent = await changeItems([
      { ids: assigned, fields: { category_id: categoryId }, failure: 'Error assigning category:' },
      { ids: unassigned, fields: { category_id: null }, failure: 'Error unassigning category:' },
    ])
    console.log(isSent ? 'Bulk update successful online.' : 'Bulk update applied locally.')
    return true
  } catch (error) {
    console.error('Error in updateItemCategoryBulk:', error)
    return false
  }
}

/** The backend's answer when a row is still named elsewhere. */
const isInUse = (error: { code: string }) => error.code === '23503'

/** Backend only. An item that was ever sold, or stands on a ticket, is deactivated instead. */
export const deleteItem = (id: string): Promise<void> =>
  logFailure('Error in deleteItem:', async () => {
    const exactly = { count: 'exact', head: true } as const
    const [transactions, payments] = await Promise.all([
      supabase.from('pos_transaction_items').select('id', exactly).eq('item_id', id),
      supabase.from('payment_items').select('id', exactly).eq('item_id', id),
    ])
    dataOf(transactions, 'Error checking transaction usage:', 'Failed to check transaction usage')
    dataOf(payments, 'Error checking payment usage:', 'Failed to check payment usage')
    const uses = [transactions.count ? 'transactions' : '', payments.count ? 'payments' : ''].filter(Boolean)
    if (uses.length === 0) {
      const deletion = await supabase.from('pos_items').delete().eq('id', id)
      // A sale may have come in meanwhile, or name only a variation of the item; or it is on a ticket.
      if (!deletion.error || !isInUse(deletion.error)) {
        dataOf(deletion, 'Error deleting item:', 'Failed to delete item')
        console.log(`Item ${id} deleted permanently.`)
        await changeLocally([{ table: 'pos_items', ids: [id], fields: { is_active: false } }], true)
        return
      }
      uses.push('payments or tickets')
    }
    console.log(`Item ${id} is referenced in ${uses.join(' and ')}. Performing soft delete.`)
    await softDeleteItem(id)
  })
