/*
 * Lists an owner's payments with their lines, newest first, from the backend or from the device's
 * database. `getUserPayments` picks the source, and both ways give the same shape, with the item
 * and variation names on each line. The two readers let errors through; only `getUserPayments`
 * turns them into an empty list.
 */
import { executeSelectQuery } from '@/services/platform/database/engine'
import { getPaymentItemsByPaymentId } from '@/services/platform/database/offline-payments'
import { getCurrentUserId, queryRecords } from '@/services/platform/database/records'
import type { Row } from '@/services/platform/database/rows'
import { readAllPages } from '@/services/platform/paged-read'
import { findSignedInUser } from '@/services/platform/sending'
import { supabase } from '@/services/platform/supabase'
import type { Database } from '@/types/database'

import { fromDeviceRow, type PaymentRow } from './stored-payments'

type Tables = Database['public']['Tables']

/**
 * Leaves `payment_id` out of the type only: lines from the backend still carry it at run time.
 */
export type ListedLine = Omit<Tables['payment_items']['Row'], 'payment_id'> & {
  itemName: string | null
  variationName: string | null
  /** Only of a payment on this device. */
  itemImage?: string | null
  itemTileColor?: string | null
}

export interface ListedPayment extends PaymentRow {
  items: ListedLine[]
  /** Only from the backend. */
  customer?: Tables['customers']['Row'] | null
}

async function listOnBackend(teamMemberId?: string): Promise<ListedPayment[]> {
  const userId = await findSignedInUser()
  if (!userId) return []
  // Takes a function, so that a new query can be built for each page. Without a member, the spread
  // adds no condition and the whole owner's payments match.
  const { data, error } = await readAllPages(() =>
    supabase
      .from('payments')
      .select(
        '*, customer:customers(*), items:payment_items(*, item:pos_items(name), variation:pos_variations(name))',
      )
      .match({ user_id: userId, ...(teamMemberId && { team_member_id: teamMemberId }) })
      .order('created_at', { ascending: false }),
  )
  if (error) throw error
  return data.map((payment) => ({
    ...payment,
    items: payment.items.map((line) => ({
      ...line,
      itemName: line.item?.name ?? null,
      variationName: line.variation?.name ?? null,
    })),
  }))
}

/**
 * With no current user id, falls back on a profile stored on the device; undefined when there is
 * none either.
 */
async function findOwnerOnDevice(): Promise<string | undefined> {
  const userId = await getCurrentUserId()
  return userId ?? (await executeSelectQuery<{ id: string }>('SELECT id FROM profiles LIMIT 1'))[0]?.id
}

async function listOnDevice(teamMemberId?: string): Promise<ListedPayment[]> {
  const userId = await findOwnerOnDevice()
  if (!userId) {
    console.warn('Offline: Cannot determine user for fetching payments.')
    return []
  }
  // The condition and its values hang on the same test, so that each placeholder gets its value in
  // the right order.
  const rows = await queryRecords<Row>(
    'payments',
    teamMemberId ? 'user_id = ? AND team_member_id = ?' : 'user_id = ?',
    teamMemberId ? [userId, teamMemberId] : [userId],
    'created_at DESC',
  )
  // `Promise.all` keeps the order of the rows. One payment whose lines cannot be read fails the
  // whole list.
  return Promise.all(
    rows.map(fromDeviceRow).map(async (payment) => ({
      ...payment,
      items: (await getPaymentItemsByPaymentId(payment.id)) as unknown as ListedLine[],
    })),
  )
}

/** All payments with their lines, newest first; none when they cannot be read. */
export async function getUserPayments(isOnline = true, teamMemberId?: string): Promise<ListedPayment[]> {
  try {
    // The `await` is needed: without it a rejected read would slip past this `catch` to the
    // caller.
    return await (isOnline ? listOnBackend(teamMemberId) : listOnDevice(teamMemberId))
  } catch (error) {
    const what = teamMemberId ? 'team member payments' : 'payments'
    console.error(`Error fetching ${what} from ${isOnline ? 'Supabase' : 'local database'}:`, error)
    return []
  }
}

export const getTeamMemberPayments = (teamMemberId: string, isOnline = true): Promise<ListedPayment[]> =>
  getUserPayments(isOnline, teamMemberId)
