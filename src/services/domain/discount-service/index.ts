import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { cacheRows, dataOf, fromLocalRows } from '@/services/domain/shared/catalog-copies'
import { safeExecuteQuery } from '@/services/platform/database/engine'
import { queryRecords } from '@/services/platform/database/records'
import { mayDeviceBeOnline } from '@/services/platform/online'
import { supabase } from '@/services/platform/supabase'
import type { Discount } from '@/types/catalog'
import type { Database } from '@/types/database'

import { amongIds, type CatalogScope, toCondition, toFilters } from '@/services/domain/shared/scope'
import { formatDisplayValue } from './rules'
import { changeRecord } from '@/services/domain/shared/change-record'
import { orCopies, readAll, requireUserId } from '@/services/domain/shared/backend-reads'
import { requireConfirmedUserId } from '@/services/domain/shared/confirmed-user'
import type { Edit } from '@/utils/changes'
import { distinct } from '@/utils/distinct'
import { logFailure } from '@/utils/errors'
import { withTimeLimit } from '@/utils/time'

const PATIENCE_MS = 2000

type DiscountTable = Database['public']['Tables']['pos_discounts']

/** As the backend answers it: it does not check the type. */
type DiscountRow = Omit<Discount, 'type'> & { type: string }

const toDiscount = (row: DiscountRow): Discount => {
  const discount = row as Discount
  return { ...discount, displayValue: formatDisplayValue(discount) }
}

async function cacheDiscounts(rows: DiscountRow[]): Promise<void> {
  if (!(await cacheRows('pos_discounts', rows, 'synced'))) console.warn('Failed to cache discounts offline')
}

async function readLocalDiscounts(where: string, values: unknown[]): Promise<Discount[]> {
  const rows = await queryRecords('pos_discounts', where, values, 'created_at DESC')
  return fromLocalRows<Discount>('pos_discounts', rows).map(toDiscount)
}

async function fetchDiscounts(scope: CatalogScope): Promise<Discount[]> {
  const rows = await readAll(() =>
    supabase
      .from('pos_discounts')
      .select('*')
      .match(toFilters(scope))
      .order('created_at', { ascending: false }),
  )
  void cacheDiscounts(rows)
  return rows.map(toDiscount)
}

/** The variable types take their amount at the sale. */
const storedAmount = ({ type, amount }: DiscountTable['Update']) =>
  type?.startsWith('variable_') ? null : amount

function takeWritten(row: DiscountRow | null, missing: string): Discount {
  if (!row) throw new Error(missing)
  void cacheDiscounts([row])
  return toDiscount(row)
}

const confirmUserId = () => logFailure('Error fetching user:', requireConfirmedUserId)

/** The owner's preset discounts. Changes need the backend. */
export const discountService = {
  /** The active ones, newest first. */
  async getAllDiscounts(locationId?: string | null): Promise<Discount[]> {
    const [isOnline, userId] = await Promise.all([mayDeviceBeOnline(), requireUserId()])
    const scope = { userId, locationId: locationId || getCurrentLocationId() }
    const { where, values } = toCondition(scope)
    const readCopies = () => readLocalDiscounts(where, values)
    return isOnline ? orCopies(fetchDiscounts(scope), readCopies) : readCopies()
  },

  async getDiscountById(id: string): Promise<Discount | null> {
    const [isOnline, userId] = await Promise.all([mayDeviceBeOnline(), requireUserId()])
    if (isOnline) {
      const { data, error } = await supabase
        .from('pos_discounts')
        .select('*')
        .match({ id, user_id: userId, is_active: true })
        .maybeSingle()
      if (data) {
        void cacheDiscounts([data])
        return toDiscount(data)
      }
      if (error) console.warn('Falling back to offline discount due to fetch error', error)
    }
    const [discount] = await readLocalDiscounts('id = ? AND user_id = ? AND is_active = 1', [id, userId])
    return discount ?? null
  },

  /** Sent again under the same `id`, after a lost answer, it is stored once. */
  async createDiscount(fields: DiscountTable['Insert']): Promise<Discount> {
    const row = {
      ...fields,
      amount: storedAmount(fields),
      user_id: await requireUserId(),
      location_id: getCurrentLocationId(),
    }
    return takeWritten(
      dataOf(
        await supabase.from('pos_discounts').upsert(row).select().maybeSingle(),
        'Error creating discount:',
      ),
      'Failed to create discount or retrieve created row.',
    )
  },

  /** It moves to the current location. */
  async updateDiscount(id: string, { loaded, changed }: Edit<DiscountTable['Update']>): Promise<Discount> {
    await requireUserId()
    const location_id = getCurrentLocationId()
    const edit = { loaded, changed: { ...changed, amount: storedAmount(changed), location_id } }
    return toDiscount((await changeRecord('pos_discounts', id, edit)).record)
  },

  async deleteDiscount(id: string): Promise<void> {
    const own = { id, user_id: await requireUserId() }
    const changes = { is_active: false, updated_at: new Date().toISOString() }
    dataOf(await supabase.from('pos_discounts').update(changes).match(own), 'Error deleting discount:')
    // Otherwise it would still be offered without a network, until the next refresh of the catalog.
    await safeExecuteQuery('UPDATE pos_discounts SET is_active = 0 WHERE id = ?', [id])
  },
}

/** Every discount of the owner, by name, wherever and whether or not it is active. */
export const getDiscounts = (): Promise<Discount[]> =>
  logFailure('Error getting discounts:', async () => {
    const userId = await confirmUserId()
    const discounts = await readAll(() =>
      supabase.from('pos_discounts').select('*').eq('user_id', userId).order('name'),
    )
    return discounts as Discount[]
  })

/** By id, also of discounts that are no longer offered. Left out when neither this device nor the backend can tell. */
export async function getDiscountNames(
  discountIds: readonly (string | null | undefined)[],
): Promise<ReadonlyMap<string, string>> {
  const ids = distinct(discountIds)
  if (ids.length === 0) return new Map()
  const { where, values } = amongIds('id', ids)
  const copies = await queryRecords<Pick<Discount, 'id' | 'name'>>('pos_discounts', where, values)
  const missing = ids.filter((id) => !copies.some((discount) => discount.id === id))
  const isElsewhere = missing.length > 0 && (await mayDeviceBeOnline())
  const asked = isElsewhere && supabase.from('pos_discounts').select('id, name').in('id', missing)
  // A receipt does not wait for a dead link.
  const answer = asked && (await withTimeLimit(asked, PATIENCE_MS, () => null))
  return new Map([...copies, ...((answer && answer.data) || [])].map(({ id, name }) => [id, name]))
}
