import { describeKitchenPrinting } from '@/services/domain/printing/kitchen-registers'
import { backendNow } from '@/services/platform/backend-clock'
import { readDeviceFacts } from '@/services/platform/device/device-facts'
import { supabase } from '@/services/platform/supabase'

import { toCollectedInfo, toDeviceRecord, type CollectedDeviceInfo } from './device-record'
import { formatError, isMissingPosDevicesTable, isRowLevelSecurityError } from './errors'

export type { CollectedDeviceInfo }

/** Keeps this device up to date in the account's list of devices. */
export class DeviceRegistryService {
  private static instance?: DeviceRegistryService

  static getInstance(): DeviceRegistryService {
    return (DeviceRegistryService.instance ??= new DeviceRegistryService())
  }

  private readonly minSyncIntervalMs = 20_000
  /** When the last successful sync began. */
  private lastSyncAt = 0
  private syncDisabled = false

  async collectDeviceInfo(): Promise<CollectedDeviceInfo> {
    return toCollectedInfo(await readDeviceFacts())
  }

  async syncDeviceRecord(userId: string, locationId: string | null = null, force = false): Promise<void> {
    const startedAt = Date.now()
    if (this.syncDisabled || (!force && startedAt - this.lastSyncAt < this.minSyncIntervalMs)) return

    const sessionUserId = (await supabase.auth.getSession()).data.session?.user.id
    if (!sessionUserId) return
    if (sessionUserId !== userId) {
      return console.warn(
        `[DeviceRegistry] Skipping sync due to auth mismatch (payload user=${userId}, session user=${sessionUserId})`,
      )
    }

    const info = await this.collectDeviceInfo()
    const metadata = { ...info.metadata, ...describeKitchenPrinting() }
    const record = toDeviceRecord({ ...info, metadata }, userId, locationId, backendNow().toISOString())
    const { error } = await supabase.from('pos_devices').upsert(record, { onConflict: 'user_id,device_uid' })
    if (!error) {
      this.lastSyncAt = startedAt
      return
    }
    if (isMissingPosDevicesTable(error)) return this.disable()
    const formatted = formatError(error)
    if (!isRowLevelSecurityError(error, formatted)) {
      throw new Error(`[DeviceRegistry] Failed syncing pos_devices: ${formatted}`)
    }
    console.warn(`[DeviceRegistry] RLS blocked device sync: ${formatted}`)
  }

  /** Syncs may overlap; the warning comes once. */
  private disable(): void {
    if (this.syncDisabled) return
    this.syncDisabled = true
    console.warn(
      "[DeviceRegistry] Device sync disabled because table 'pos_devices' does not exist. Apply migration `supabase/migrations/pos_devices.sql` then restart the app.",
    )
  }
}

export default DeviceRegistryService.getInstance()
