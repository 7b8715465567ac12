import { useEffect, useState } from 'react'

/** Counts by the clock: timers stand still while the user is in the mail app. */
export function useCountdown(seconds: number) {
  const [left, setLeft] = useState(seconds)
  const [round, setRound] = useState(0)

  useEffect(() => {
    const end = Date.now() + seconds * 1000
    const timer = setInterval(() => {
      const remaining = Math.max(0, Math.round((end - Date.now()) / 1000))
      setLeft(remaining)
      if (remaining === 0) clearInterval(timer)
    }, 1000)
    return () => clearInterval(timer)
  }, [seconds, round])

  const restart = () => {
    setLeft(seconds)
    setRound((count) => count + 1)
  }
  return { left, restart }
}
