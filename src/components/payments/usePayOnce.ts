import { useRef, useState } from 'react'

/** A sheet stays until the next screen is there: a second tap must not pay a second time. */
export function usePayOnce() {
  const hasBegun = useRef(false)
  const [isBusy, setBusy] = useState(false)
  const mark = (begun: boolean) => {
    hasBegun.current = begun
    setBusy(begun)
  }
  return {
    isBusy,
    payOnce(pay: () => unknown): void {
      if (hasBegun.current) return
      mark(true)
      pay()
    },
    /** Nothing was paid. */
    allowAgain: () => mark(false),
  }
}
