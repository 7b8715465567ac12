/*
 * Turns the news of a replaced database into one notice for the user. The salvage is first written
 * to key-value storage, then told from there: at once if a user id is cached, else when the
 * initialization completes. Telling removes the record, so the two paths cannot both tell the same
 * salvage.
 */
import { format } from 'date-fns/format'

import { getCachedUserId } from '@/services/platform/database/engine'
import type { BrokenRecord, Salvage } from '@/services/platform/database/salvage/take-over'
import { showAlert } from '@/services/platform/device/alert'
import { appEvents, deviceEvents } from '@/services/platform/events'
import { kvStorage } from '@/services/platform/kv-storage'
import { tellUntilRead } from '@/services/platform/unread-notices'
import { formatMoney } from '@/store/format-currency'

/**
 * Returns a list of one or no entries, so spreading it drops a zero: 18 gives "18 sales", 1 gives
 * "1 sale", 0 adds nothing.
 */
const counted = (count: number, one: string, many: string) =>
  count > 0 ? [`${count} ${count === 1 ? one : many}`] : []

/**
 * Parts that are missing are left out, but an amount of 0 is still formatted, since only null is
 * excluded.
 */
const describe = ({ name, amount, made_at }: BrokenRecord) =>
  [
    name ?? 'A sale',
    amount !== null && formatMoney(Number(amount)),
    made_at && format(new Date(made_at), 'd MMM, HH:mm'),
  ]
    .filter(Boolean)
    .join(', ')

const CHECK = 'compare the sales with the receipts of today.'

function describeSalvage({ saved, broken, isDeleted }: Salvage): string {
  if (isDeleted)
    return `This browser has deleted what the register kept. Sales that were not sent yet may be missing: ${CHECK}`
  const found = [
    ...counted(saved.sales, 'sale', 'sales'),
    ...counted(saved.tickets, 'ticket', 'tickets'),
    ...counted(saved.hours, 'clock entry', 'clock entries'),
    ...counted(saved.changes, 'other change', 'other changes'),
  ]
  return [
    'The storage of this device was damaged. The register has begun anew with what could be read, and gets the rest from the backend.',
    `Saved of what was not sent yet: ${found.join(', ') || 'nothing was found'}.`,
    ...(broken.length > 0 ? [`Not saved, enter again:\n${broken.map(describe).join('\n')}`] : []),
    `Others may be missing too: ${CHECK}`,
  ].join('\n\n')
}

const key = 'untold-salvage'

/** Needs the account to be loaded, for its currency. */
function tell(): void {
  const salvage = kvStorage.getRecord<Salvage>(key)
  if (!salvage) return
  kvStorage.remove(key)
  const title = salvage.isDeleted ? 'Storage deleted' : 'Storage damaged'
  tellUntilRead(showAlert, title, describeSalvage(salvage))
}

appEvents.on('DATABASE_REPLACED', (salvage) => {
  // Stored before the check for a user, because without one `tell` runs later and finds the
  // salvage only here.
  kvStorage.setJSON(key, salvage)
  if (!getCachedUserId()) return
  tell()
  // The screens still show the old file's data. A recovery sends what waits and reads the rest again.
  deviceEvents.emit('app_reconnect_recovery_requested', { timestamp: Date.now() })
})
appEvents.on('app_initialization_complete', tell)
