import { create } from 'zustand'

import { kvStorage, scopedStorageKey } from '@/services/platform/kv-storage'

const initialState = {
  isActive: false,
  totalAmount: 0,
  parts: [] as unknown[],
  results: [] as unknown[],
  currentIndex: 0,
  ctx: null as unknown,
  checkoutSessionId: null as string | null,
  /** Whose split it is and where: with both known it has a checkpoint that survives a restart. */
  recoveryUserId: null as string | null,
  recoveryLocationId: null as string | null,
}

/** A sale that is being paid in several parts. */
export const useSplitPaymentStore = create<typeof initialState & { reset: () => void }>()((set, get) => ({
  ...initialState,

  reset: () => {
    const { recoveryUserId, recoveryLocationId } = get()
    if (recoveryUserId && recoveryLocationId)
      kvStorage.remove(scopedStorageKey('checkout-recovery', recoveryUserId, recoveryLocationId))
    set(initialState)
  },
}))
