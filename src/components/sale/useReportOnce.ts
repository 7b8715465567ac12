import { useEffect, useEffectEvent, useRef } from 'react'

/** Calls back the first time that something is ready. */
export function useReportOnce(isReady: boolean, report: () => void): void {
  const hasReported = useRef(false)
  const reportFirst = useEffectEvent(() => {
    if (hasReported.current) return
    hasReported.current = true
    report()
  })
  useEffect(() => {
    if (isReady) reportFirst()
  }, [isReady])
}
