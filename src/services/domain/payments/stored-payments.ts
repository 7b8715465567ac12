import { backendNow } from '@/services/platform/backend-clock'
import { enqueue } from '@/services/platform/database/outbox'
import { type Row, updateRow } from '@/services/platform/database/rows'
import { writeTransaction } from '@/services/platform/database/transaction'
import { supabase } from '@/services/platform/supabase'
import type { Database, Json } from '@/types/database'
import { parseJsonRecord } from '@/utils/json'

// A payment may be on the backend, on this device, or on both. Its id then differs, its reference is the same.

type Payments = Database['public']['Tables']['payments']

export type PaymentRow = Payments['Row'] & {
  /** Only of a payment on this device. */
  sync_status?: string
}
export type PaymentChange = Payments['Update']

export const fromDeviceRow = (row: Row): PaymentRow => ({
  ...(row as PaymentRow),
  provider_metadata: parseJsonRecord(row.provider_metadata) as Json,
})

/** Throws when it cannot be read. */
export async function findDevicePayment(
  userId: string,
  by: { id: number } | { reference: string },
): Promise<PaymentRow | null> {
  const [column, value] = 'id' in by ? ['id', by.id] : ['reference', by.reference]
  const row = await writeTransaction((tx) =>
    tx.first<Row>(`SELECT * FROM payments WHERE user_id = ? AND ${column} = ? ORDER BY id`, [userId, value]),
  )
  return row && fromDeviceRow(row)
}

/** The backend only takes a change that is later than the last one, and the clock may have been set back. */
function toDeviceChange(deviceCopy: PaymentRow, { provider_metadata, ...change }: PaymentChange) {
  const changedAt = Math.max(backendNow().getTime(), Date.parse(deviceCopy.updated_at) + 1 || 0)
  const metadata = provider_metadata && JSON.stringify(provider_metadata)
  return { ...change, provider_metadata: metadata, updated_at: new Date(changedAt).toISOString() }
}

/** The payment waits to be sent again, with the change. False when this device has no such payment. */
export async function changeOnDevice(
  userId: string,
  by: { id: number } | { reference: string },
  change: PaymentChange,
): Promise<boolean> {
  const deviceCopy = await findDevicePayment(userId, by)
  if (!deviceCopy) return false
  const data = { ...toDeviceChange(deviceCopy, change), sync_status: 'pending' }
  return writeTransaction(async (tx) => {
    if ((await updateRow(tx, 'payments', deviceCopy.id, data)) === 0) return false
    await enqueue(tx, [{ table_name: 'payments', record_id: deviceCopy.id, operation: 'update', data }])
    return true
  })
}

/** The copy may be sent again later, and would bring the old values back. */
async function changeCopy(userId: string, reference: string, change: PaymentChange): Promise<void> {
  try {
    const deviceCopy = await findDevicePayment(userId, { reference })
    if (deviceCopy)
      await writeTransaction((tx) =>
        updateRow(tx, 'payments', deviceCopy.id, toDeviceChange(deviceCopy, change)),
      )
  } catch (error) {
    console.warn('[payments-service] The copy on this device was not changed:', error)
  }
}

/** Changes the payment that has these values, and its copy here. False when the backend has no such payment. */
export async function changeOnBackend(
  userId: string,
  by: Partial<Pick<PaymentRow, 'id' | 'reference' | 'updated_at'>>,
  change: PaymentChange,
): Promise<boolean> {
  const { data, error } = await supabase
    .from('payments')
    .update({ ...change, updated_at: backendNow().toISOString() })
    .match({ ...by, user_id: userId })
    .select('reference')
    .maybeSingle()
  if (error) throw error
  if (data) await changeCopy(userId, data.reference, change)
  return data !== null
}
