import { useEffect, useEffectEvent } from 'react'

import { takeBack } from '@/services/platform/device/back'

/** While active, Android's and the browser's Back do this instead of leaving the screen. */
export function useBackAction(action: () => void, isActive = true): void {
  const onBack = useEffectEvent(action)
  useEffect(() => (isActive ? takeBack(() => onBack()) : undefined), [isActive])
}
