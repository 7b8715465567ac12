import { create } from 'zustand'
import { createJSONStorage, persist } from 'zustand/middleware'

import { clearFastStoreKeys, persistedStoreStorage } from '@/services/platform/kv-storage'

import {
  defaultPaymentPreferences,
  migratePreferences,
  type PaymentMethodId,
  type PaymentMethodPreference,
  type PaymentPreferences,
  paymentProviders,
} from '@/constants/payment-methods'

interface PaymentPreferencesState {
  preferences: PaymentPreferences
}

interface PaymentPreferencesActions {
  togglePaymentMethod: (id: PaymentMethodId) => void
  updatePaymentMethod: (id: PaymentMethodId, fields: Partial<PaymentMethodPreference>) => void
  getEnabledMainPaymentMethods: () => PaymentMethodPreference[]
  getEnabledMorePaymentMethods: () => PaymentMethodPreference[]
  getEnabledLipaNambaProviders: () => PaymentMethodPreference[]
  getEnabledCardPaymentProviders: () => PaymentMethodPreference[]
  getEnabledDeliveryServiceProviders: () => PaymentMethodPreference[]
  getEnabledKenyaMobileMoneyProviders: () => PaymentMethodPreference[]
  getTotalEnabledCount: () => number
  resetToDefaults: () => void
  /** Also forgets the stored copy first, should that be what is broken. */
  forceReset: () => void
}

const name = 'payment-preferences'

/** What this register takes as payment. Belongs to the device: it outlives sign-outs. */
export const usePaymentPreferencesStore = create<PaymentPreferencesState & PaymentPreferencesActions>()(
  persist(
    (set, get) => {
      const enabled = (ids = Object.keys(defaultPaymentPreferences) as PaymentMethodId[]) =>
        ids.map((id) => get().preferences[id]).filter((method) => method.enabled)
      const enabledIn = (category: PaymentMethodPreference['category']) =>
        enabled().filter((method) => method.category === category)
      const update = (id: PaymentMethodId, fields: Partial<PaymentMethodPreference>) =>
        set(({ preferences }) => ({
          preferences: { ...preferences, [id]: { ...preferences[id], ...fields } },
        }))

      return {
        preferences: defaultPaymentPreferences,
        togglePaymentMethod: (id) => update(id, { enabled: !get().preferences[id].enabled }),
        updatePaymentMethod: update,
        getEnabledMainPaymentMethods: () => enabledIn('main'),
        getEnabledMorePaymentMethods: () => enabledIn('more'),
        getEnabledLipaNambaProviders: () => enabled(paymentProviders.lipaNamba),
        getEnabledCardPaymentProviders: () => enabled(paymentProviders.card),
        getEnabledDeliveryServiceProviders: () => enabled(paymentProviders.deliveryService),
        getEnabledKenyaMobileMoneyProviders: () => enabled(paymentProviders.kenyaMobileMoney),
        getTotalEnabledCount: () => enabled().length,
        resetToDefaults: () => set({ preferences: defaultPaymentPreferences }),
        forceReset() {
          try {
            clearFastStoreKeys([name])
            set({ preferences: defaultPaymentPreferences })
            console.log('Payment preferences reset successfully')
          } catch (error) {
            console.error('Error resetting payment preferences:', error)
          }
        },
      }
    },
    {
      name,
      version: 2,
      storage: createJSONStorage(() => persistedStoreStorage),
      partialize: ({ preferences }) => ({ preferences }),
      merge: (stored, current) => ({
        ...current,
        preferences: migratePreferences(
          (stored as Partial<PaymentPreferencesState> | undefined)?.preferences,
        ),
      }),
    },
  ),
)
