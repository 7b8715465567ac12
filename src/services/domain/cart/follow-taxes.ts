import { fetchTaxRules, readTaxCopies } from '@/services/domain/tax-service'
import { onNetworkChange } from '@/services/platform/device/network-state'
import { appEvents } from '@/services/platform/events'
import { isReachableState } from '@/services/platform/online'
import type { Tax, TaxItem } from '@/types/tax'

import type { CartStore } from './cart-store'
import { taxRulesOf } from './cart-totals'

const RETRY_MS = 5000

/**
 * Sets the cart's taxes: first from this device, so that the first sale need not wait for a slow network, then from the
 * backend, and again whenever somebody changes them. Returns the function that stops it.
 */
export function followTaxes(cart: CartStore): () => void {
  // Reads are numbered: a late answer must not replace a newer one. `Infinity` stands for stopped.
  let lastRead = 0
  let appliedRead = 0
  let isReachable = false
  let retry: ReturnType<typeof setTimeout> | undefined

  /** False when it failed. */
  async function applyWhenRead(reading: Promise<[Tax[], TaxItem[]]>): Promise<boolean> {
    const readNumber = ++lastRead
    try {
      const [taxes, links] = await reading
      if (readNumber < appliedRead) return true
      appliedRead = readNumber
      cart.getState().setTaxRules(taxRulesOf(taxes, links))
      return true
    } catch (error) {
      console.error('[POSCartProvider] Failed to load taxes:', error)
      return false
    }
  }

  /** Repeated until it succeeds: a new device would sell without any tax, and nobody would notice. */
  async function load() {
    clearTimeout(retry)
    const isRead = await applyWhenRead(fetchTaxRules())
    clearTimeout(retry)
    if (!isRead && isReachable && appliedRead < Infinity) retry = setTimeout(load, RETRY_MS)
  }

  function readCopiesAndLoad() {
    void applyWhenRead(readTaxCopies())
    if (isReachable) void load()
  }

  readCopiesAndLoad()
  const stopNetwork = onNetworkChange((state) => {
    const wasReachable = isReachable
    isReachable = isReachableState(state)
    if (isReachable && !wasReachable) void load()
  })
  const stopEdits = appEvents.on('TAXES_CHANGED', readCopiesAndLoad)
  return () => {
    appliedRead = Infinity
    clearTimeout(retry)
    stopNetwork()
    stopEdits()
  }
}
