import { use, useEffect, useRef } from 'react'

import { POSCartContext } from '@/hooks/usePOSCart'
import type { Till, WaitingSheet } from '@/services/app/checkout/pushes/paid-push'
import { showAlert } from '@/services/platform/device/alert'

/** What a push needs of the sheet that sends it. It outlives the sheet. */
export function useWaitingSheet(): { till: Till; isShown: WaitingSheet['isShown'] } {
  const cart = use(POSCartContext)!
  const isMounted = useRef(false)
  useEffect(() => {
    isMounted.current = true
    return () => {
      isMounted.current = false
    }
  }, [])
  return { till: { cart, alert: showAlert }, isShown: () => isMounted.current }
}
