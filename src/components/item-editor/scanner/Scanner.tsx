/*
 * Asks for the camera, shows its picture once access is granted, hands the code that was read to
 * `onScanned` and then closes. The first code goes into `read`; that state triggers the delivery
 * and sets the delay after which the screen leaves. Closing by hand, the button of the refused
 * state and the timer all go through `leave`.
 */
import { useEffect, useEffectEvent, useRef, useState } from 'react'

import { Button } from '@/components/ui/Button'
import { EmptyState } from '@/components/ui/EmptyState'
import { Waiting } from '@/components/ui/list/QueryView'
import { Screen } from '@/components/ui/screen/Screen'
import { Footer } from '@/components/ui/screen/SideDrawer'
import { useTimeout } from '@/hooks/useTimeout'
import { askForCamera, BarcodeCamera } from '@/services/platform/device/camera'
import type { BarcodeRead } from '@/types/barcode'

import { Viewfinder } from './Viewfinder'

const LEAVE_AFTER_READ_MS = 100

interface ScannerProps {
  onScanned: (read: BarcodeRead) => void
  onClose: () => void
}

/**
 * Runs the request on mount and reports how it ended. `giveUp` is returned too, so that a camera
 * that fails after access was granted ends in the same state as a refusal.
 */
function useCameraAccess() {
  const [access, setAccess] = useState<'asking' | 'granted' | 'refused'>('asking')
  function giveUp(error: unknown) {
    console.warn('[BarcodeScanner] The camera does not start:', error)
    setAccess('refused')
  }
  // Lets the effect run once and still call the function of the latest render. Such an event may
  // be called from effects only, so the camera gets the plain `giveUp`.
  const onFailed = useEffectEvent(giveUp)
  useEffect(() => {
    askForCamera().then(
      (isGranted) => setAccess(isGranted ? 'granted' : 'refused'),
      (error) => onFailed(error),
    )
  }, [])
  return { access, giveUp }
}

/** Delivers one code however often the camera sees it, and asks to be closed exactly once. */
export function Scanner({ onScanned, onClose }: ScannerProps) {
  const { access, giveUp } = useCameraAccess()
  const [read, setRead] = useState<BarcodeRead | null>(null)
  // While the route slides away, its buttons and its camera still work.
  const hasLeft = useRef(false)

  function leave() {
    // A ref changes at once, whereas state would wait for the next render and let a second press
    // through.
    if (hasLeft.current) return
    hasLeft.current = true
    onClose()
  }
  const deliver = useEffectEvent(onScanned)
  useEffect(() => {
    // The effect also runs on mount and after "Scan Again", when there is nothing to deliver. A
    // code seen after leaving is dropped.
    if (read && !hasLeft.current) deliver(read)
  }, [read])
  useTimeout(leave, read ? LEAVE_AFTER_READ_MS : null)

  // Keeping `first` means that later sightings do not replace the code, so the effect above does
  // not run again for them.
  return (
    <Screen title="Scan Barcode" onClose={leave}>
      {access === 'asking' && <Waiting text="Requesting camera permission..." />}
      {access === 'refused' && (
        <EmptyState
          iconName="videocam-off-outline"
          title="No access to camera"
          actionIcon="arrow-back"
          actionLabel="Go Back"
          onAction={leave}
        />
      )}
      {access === 'granted' && (
        <Viewfinder>
          <BarcodeCamera onRead={(seen) => setRead((first) => first ?? seen)} onFailed={giveUp} />
        </Viewfinder>
      )}
      {read && (
        <Footer>
          <Button label="Scan Again" onPress={() => setRead(null)} />
        </Footer>
      )}
    </Screen>
  )
}
