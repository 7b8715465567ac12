import { create } from 'zustand'
import { createJSONStorage, persist } from 'zustand/middleware'

import { persistedStoreStorage } from '@/services/platform/kv-storage'
import type { NotificationCategory } from '@/types/notifications'

export interface AlertSettings {
  sound: 'default' | 'none'
  vibrationEnabled: boolean
  vibrationPattern: 'short' | 'long'
}

interface NotificationSettings extends AlertSettings {
  /** A category that is missing is on. */
  categoryPreferences: Partial<Record<NotificationCategory, boolean>>
  setSound: (sound: AlertSettings['sound']) => void
  setVibrationEnabled: (vibrationEnabled: boolean) => void
  setVibrationPattern: (vibrationPattern: AlertSettings['vibrationPattern']) => void
  setCategoryEnabled: (category: NotificationCategory, isEnabled: boolean) => void
}

/** Belongs to the device: it outlives sign-outs. */
export const useNotificationSettingsStore = create<NotificationSettings>()(
  persist(
    (set) => ({
      sound: 'default',
      vibrationEnabled: true,
      vibrationPattern: 'long',
      categoryPreferences: { 'ticket.received': true, 'online-order.received': true },
      setSound: (sound) => set({ sound }),
      setVibrationEnabled: (vibrationEnabled) => set({ vibrationEnabled }),
      setVibrationPattern: (vibrationPattern) => set({ vibrationPattern }),
      setCategoryEnabled: (category, isEnabled) =>
        set((state) => ({ categoryPreferences: { ...state.categoryPreferences, [category]: isEnabled } })),
    }),
    { name: 'pos-notification-settings', storage: createJSONStorage(() => persistedStoreStorage) },
  ),
)
