import { create } from 'zustand'
import { createJSONStorage, persist } from 'zustand/middleware'

import { persistedStoreStorage } from '@/services/platform/kv-storage'

interface PosDeviceSettings {
  /** While somebody is signed in, the screen does not go to sleep. */
  keepPosAwake: boolean
}

interface PosDeviceSettingsActions {
  setKeepPosAwake: (keepPosAwake: boolean) => void
  reset: () => void
}

const defaults: PosDeviceSettings = { keepPosAwake: true }

/** Belongs to the device: it outlives sign-outs. */
export const usePosDeviceSettingsStore = create<PosDeviceSettings & PosDeviceSettingsActions>()(
  persist(
    (set) => ({
      ...defaults,
      setKeepPosAwake: (keepPosAwake) => set({ keepPosAwake }),
      reset: () => set(defaults),
    }),
    {
      name: 'pos-device-settings',
      storage: createJSONStorage(() => persistedStoreStorage),
      partialize: ({ keepPosAwake }) => ({ keepPosAwake }),
    },
  ),
)
