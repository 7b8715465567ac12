import { useEffect, useEffectEvent } from 'react'

import { appEvents } from '@/services/platform/events'
import type { StockAdjustment } from '@/types/stock'

import { STOCK_ADJUSTED_EVENT } from './stock-adjustment'

/** Hears what the stock routes announce. A sheet answers its opener directly. */
export function useStockAdjustmentListener(onAdjusted: (adjustment: StockAdjustment) => unknown): void {
  const hear = useEffectEvent(onAdjusted)
  useEffect(() => appEvents.on(STOCK_ADJUSTED_EVENT, (adjustment) => hear(adjustment)), [])
}
