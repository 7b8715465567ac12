import { create } from 'zustand'
import { createJSONStorage, persist } from 'zustand/middleware'

import { persistedStoreStorage } from '@/services/platform/kv-storage'

interface TicketDisplaySettings {
  /** The departments that this register shows and prints. Empty means all. */
  departmentFilterIds: string[]
  /** New tickets of other registers go to the kitchen printer of this one. */
  autoPrintReceivedTickets: boolean
  /** Where the print switch of the save dialog starts. */
  printTicketsOnSave: boolean
}

interface TicketDisplaySettingsActions {
  setDepartmentFilterIds: (departmentFilterIds: string[]) => void
  setAutoPrintReceivedTickets: (autoPrintReceivedTickets: boolean) => void
  setPrintTicketsOnSave: (printTicketsOnSave: boolean) => void
  toggleDepartmentFilter: (departmentId: string) => void
  reset: () => void
}

const initialState: TicketDisplaySettings = {
  departmentFilterIds: [],
  autoPrintReceivedTickets: false,
  printTicketsOnSave: true,
}

/** Belongs to the device: it outlives sign-outs. */
export const useTicketDisplaySettingsStore = create<TicketDisplaySettings & TicketDisplaySettingsActions>()(
  persist(
    (set) => ({
      ...initialState,
      setDepartmentFilterIds: (departmentFilterIds) => set({ departmentFilterIds }),
      setAutoPrintReceivedTickets: (autoPrintReceivedTickets) => set({ autoPrintReceivedTickets }),
      setPrintTicketsOnSave: (printTicketsOnSave) => set({ printTicketsOnSave }),
      toggleDepartmentFilter: (id) =>
        set(({ departmentFilterIds: ids }) => ({
          departmentFilterIds: ids.includes(id) ? ids.filter((other) => other !== id) : [...ids, id],
        })),
      reset: () => set(initialState),
    }),
    { name: 'pos-ticket-display-settings', storage: createJSONStorage(() => persistedStoreStorage) },
  ),
)
