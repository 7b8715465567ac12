import { createContext, use, useId, useLayoutEffect, type ReactNode } from 'react'
import { StyleSheet, View, type ViewStyle } from 'react-native'
import { Toaster } from 'sonner-native'
import { createStore, useStore } from 'zustand'

import { HardwareScans } from './HardwareScans'
import { deliverScan, useIsScannerHeard } from './scans'
import { noteNewView } from './meant-press'
import { useArrowKeys } from './useArrowKeys'
import { useFocusMemory } from './useFocusMemory'

/** The open modals, the topmost last. */
const layers = createStore(() => ({ open: [] as string[] }))

/** Counts a modal among the open ones while it is shown, and names it. */
export function useLayer(isShown: boolean): string {
  const id = useId()
  // A busy device comes to other effects only right before the next tap, and would take it for one on the old view.
  useLayoutEffect(() => {
    if (!isShown) return
    layers.setState(({ open }) => ({ open: [...open, id] }))
    noteNewView()
    return () => {
      layers.setState(({ open }) => ({ open: open.filter((other) => other !== id) }))
      noteNewView()
    }
  }, [id, isShown])
  return id
}

/** While the register is locked: what its screens have opened stays as it was, out of sight and reach. */
export const Concealed = createContext(false)

/** The modal that a component is drawn in; none on a screen. */
export const OwnLayer = createContext<string | undefined>(undefined)

/** False while a modal lies over the caller's own screen or modal. */
export function useIsTopmost(): boolean {
  const layer = use(OwnLayer)
  return useStore(layers, ({ open }) => open.at(-1) === layer)
}

/** A toast lies in the middle of the work: a tap goes through it. */
const Untouchable = ({ children }: { children: ReactNode }) => <View style={styles.toast}>{children}</View>

/**
 * What lies above everything: toasts, and the field that listens for a scanner. A modal is a window of its own that
 * would cover them and take the keys, so the root layout and every modal have a place for them, and the topmost is used.
 */
export function Overlays({ layer, toastPlace }: { layer?: string; toastPlace?: ViewStyle }) {
  const isTopmost = useStore(layers, ({ open }) => open.at(-1) === layer)
  const isScannerHeard = useIsScannerHeard()
  return (
    <>
      {isTopmost && isScannerHeard && <HardwareScans onScan={deliverScan} />}
      {isTopmost && <Toaster ToastWrapper={Untouchable} positionerStyle={toastPlace} />}
    </>
  )
}

export const HasOverlays = createContext(false)

/** Around the whole app. */
export function OverlayProvider({ children }: { children: ReactNode }) {
  useArrowKeys()
  useFocusMemory()
  return (
    <HasOverlays value>
      <View style={styles.fill}>
        {children}
        <Overlays />
      </View>
    </HasOverlays>
  )
}

const styles = StyleSheet.create({ fill: { flex: 1 }, toast: { width: '100%', pointerEvents: 'none' } })
