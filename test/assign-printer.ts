import { ThermalPrinterService } from '@/services/domain/printing'
import { usePrinterProfilesStore } from '@/store/usePrinterProfilesStore'

import type { TestPrinter } from './printer'

/** Saves the printer on this register, for the kitchen's tickets or for receipts, and switches the other off. */
export async function assignPrinter(record: TestPrinter['record'], use: 'kitchen' | 'receipts' = 'kitchen') {
  await ThermalPrinterService.savePrinterConnection(record)
  await ThermalPrinterService.getSavedPrinters()
  const { profiles, updateProfile } = usePrinterProfilesStore.getState()
  for (const { id, name } of profiles) {
    updateProfile(id, { enabled: (name === 'Kitchen') === (use === 'kitchen'), assignedPrinterId: record.id })
  }
}
