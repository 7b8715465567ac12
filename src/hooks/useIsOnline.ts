import { useNetwork } from '@/services/platform/network-handler'
import { isOnlineState } from '@/services/platform/online'

/** `mayBeOnline` for screens: they redraw when the answer changes. */
export const useIsOnline = (): boolean => isOnlineState(useNetwork())
