import { getTaxes, getTaxItems, readTaxCopies } from '@/services/domain/tax-service'
import { onNetworkChange } from '@/services/platform/device/network-state'
import { appEvents } from '@/services/platform/events'
import { isReachableState } from '@/services/platform/online'
import type { Tax, TaxItem } from '@/types/tax'

import type { CartStore } from './cart-store'
import { taxRulesOf } from './cart-totals'

/**
 * Gives the cart the taxes of the current location: this device's copies at once, since the first sale does not wait
 * for a slow link, and the backend's whenever it comes into reach. Gives the function that stops it.
 */
export function followTaxes(cart: CartStore): () => void {
  let asked = 0
  let taken = 0
  async function take(reading: Promise<[Tax[], TaxItem[]]>) {
    const own = ++asked
    try {
      const [taxes, links] = await reading
      if (own < taken) return
      taken = own
      cart.getState().setTaxRules(taxRulesOf(taxes, links))
    } catch (error) {
      console.error('[POSCartProvider] Failed to load taxes:', error)
    }
  }
  const load = () => void take(Promise.all([getTaxes(), getTaxItems()]))

  void take(readTaxCopies())
  let wasReachable = false
  const stopNetwork = onNetworkChange((state) => {
    if (isReachableState(state) && !wasReachable) load()
    wasReachable = isReachableState(state)
  })
  const stopEdits = appEvents.on('TAXES_CHANGED', load)
  return () => {
    taken = Infinity
    stopNetwork()
    stopEdits()
  }
}
