import { useEffect, useEffectEvent, useState, type ReactNode } from 'react'

import { LoadingScreen } from '@/components/startup/LoadingScreen'
import { useAuth } from '@/hooks/useAuth'
import { useIsOnline } from '@/hooks/useIsOnline'
import {
  abandonLocationSwitch,
  finishLocationSwitch,
  type PendingLocationSwitch,
  prepareLocationLoad,
  rollBack,
} from '@/services/app/location-switch'
import { decidePosPolicyAtReady } from '@/services/app/pos-policy-service/checks'
import { deviceEvents } from '@/services/platform/events'
import { useLocationStore } from '@/store/useLocationStore'
import { usePOSDataStore } from '@/store/usePOSDataStore'

/** While another location is loaded, a cover takes the place of every screen: all of them start afresh there. */
export function LocationSwitchHandler({ children }: { children: ReactNode }) {
  const userId = useAuth().user?.id ?? null
  const [pending, setPending] = useState<PendingLocationSwitch | null>(null)

  useEffect(() => {
    const stop = deviceEvents.on('location_switched', ({ newLocationId, newLocation, previousLocation }) => {
      if (!newLocationId || !newLocation) return
      usePOSDataStore.getState().setInitialDataLoaded(false)
      setPending({
        targetLocationId: newLocationId,
        targetLocation: newLocation,
        previousLocation: previousLocation ?? null,
        loadLocationId: newLocationId,
        rollingBack: false,
      })
    })
    return () => {
      stop()
      // Nobody else ends a switch that is cut off here, and its flag would refuse all later ones.
      useLocationStore.getState().clearSwitchingState()
    }
  }, [])

  if (!pending) return children
  if (!userId) return <Abandon pending={pending} onChange={setPending} />
  return <SwitchCover userId={userId} pending={pending} onChange={setPending} />
}

interface StepProps {
  pending: PendingLocationSwitch
  /** Null ends the switch. */
  onChange: (pending: PendingLocationSwitch | null) => void
}

function SwitchCover({ userId, pending, onChange }: StepProps & { userId: string }) {
  const isOnline = useIsOnline()
  const { loadLocationId, previousLocation, rollingBack } = pending
  const fallback = rollingBack ? null : previousLocation

  function complete(success: boolean, { error }: { error?: string }) {
    if (!success && fallback) return onChange(rollBack(pending, fallback, error))
    void decidePosPolicyAtReady({ userId, isOnline, initState: 'ready' }, false)
    onChange(null)
    finishLocationSwitch(pending)
  }

  return (
    <LoadingScreen
      key={`${loadLocationId}:${rollingBack ? 'rollback' : 'target'}`}
      userId={userId}
      locationId={loadLocationId}
      beforeLoad={() => prepareLocationLoad(pending, userId)}
      enableClockGate={!rollingBack}
      // The sale screen may never have been opened: the cover would wait ten seconds for it.
      skipPosHandoff
      failureMode={fallback ? 'notify' : 'retry'}
      onComplete={complete}
    />
  )
}

function Abandon({ pending, onChange }: StepProps) {
  const abandon = useEffectEvent(() => {
    onChange(null)
    abandonLocationSwitch(pending)
  })
  useEffect(() => abandon(), [])
  return null
}
