import { create } from 'zustand'
import { createJSONStorage, persist } from 'zustand/middleware'

import { persistedStoreStorage } from '@/services/platform/kv-storage'

interface CheckoutSettings {
  /** Sells tracked stock below zero. */
  allowOutOfStockSales: boolean
  /** The owner's own staff member may charge a cart or complete a ticket. */
  allowOwnerCheckout: boolean
}

interface CheckoutSettingsActions {
  setAllowOutOfStockSales: (allowOutOfStockSales: boolean) => void
  setAllowOwnerCheckout: (allowOwnerCheckout: boolean) => void
}

/** Belongs to the device: it outlives sign-outs. */
export const useCheckoutSettingsStore = create<CheckoutSettings & CheckoutSettingsActions>()(
  persist(
    (set) => ({
      allowOutOfStockSales: false,
      allowOwnerCheckout: true,
      setAllowOutOfStockSales: (allowOutOfStockSales) => set({ allowOutOfStockSales }),
      setAllowOwnerCheckout: (allowOwnerCheckout) => set({ allowOwnerCheckout }),
    }),
    {
      name: 'pos-checkout-settings',
      storage: createJSONStorage(() => persistedStoreStorage),
      partialize: ({ allowOutOfStockSales, allowOwnerCheckout }) => ({
        allowOutOfStockSales,
        allowOwnerCheckout,
      }),
    },
  ),
)
