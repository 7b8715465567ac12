import { useRef, useState } from 'react'

/** While the work that a press began is under way, further presses do nothing. */
export function usePress(onPress: () => unknown) {
  const isWorking = useRef(false)
  const [isBusy, setBusy] = useState(false)

  function press() {
    if (isWorking.current) return
    const work = onPress()
    if (!(work instanceof Promise)) return
    isWorking.current = true
    setBusy(true)
    work
      .catch((error: unknown) => console.error('[Button] What a press began has failed:', error))
      .finally(() => {
        isWorking.current = false
        setBusy(false)
      })
  }

  return { press, isBusy }
}
