/*
 * Composes the register and holds what its parts share: the search text, the toast and a handle on
 * the cart panel. The text goes to the search field and, as the query, to the library. Codes from
 * the field, the cart panel and the scan queue all end in `handleScan`; camera codes join that
 * queue through `addScan` first. The library's checkout press opens the cart through the ref, and
 * the caller hears of readiness once the library and the view mode have both reported it.
 */
import { useEffect, useRef, useState, type ComponentRef } from 'react'
import { StyleSheet, View } from 'react-native'
import { SafeAreaView } from 'react-native-safe-area-context'

import { useBarcodeScans } from '@/components/item-editor/barcode-scans'
import { useIsTopmost } from '@/components/ui/layers'
import { addScan, useSaleScans } from '@/components/ui/scans'
import { SuccessToast } from '@/components/ui/SuccessToast'
import { usePalette } from '@/hooks/theme/usePalette'
import { useIsInFront } from '@/hooks/useIsInFront'
import { useStartupTransition } from '@/hooks/shell/useStartupTransition'
import { useNetwork } from '@/services/platform/network-handler'
import { isReachableState } from '@/services/platform/online'
import { notifyPosActivity } from '@/services/platform/pos-activity'
import { useCurrentTeamMember } from '@/store/useTeamStore'

import { CartSidePanel } from './cart/CartSidePanel'
import { CART_BUTTON_HEIGHT } from './library/CartButton'
import { LibraryTab } from './library/LibraryTab'
import { CAMERA_TARGET, SearchField } from './SearchField'
import { TopBar } from './TopBar'
import { useBarcodeEntry } from './useBarcodeEntry'
import { useNewSale } from './useNewSale'
import { useReportOnce } from './useReportOnce'
import { CART_WIDTH, useSaleLayout } from './useSaleLayout'
import { useViewMode } from './useViewMode'

export function POSScreen() {
  const { markPosReady } = useStartupTransition()
  return <Pos onReady={markPosReady} />
}

/** The register: the library, and beside it or behind a button the cart. */
export function Pos({ onReady }: { onReady?: () => void }) {
  const palette = usePalette()
  const { isTablet, isSearchInTopBar } = useSaleLayout()
  const isInFront = useIsInFront()
  const isTopmost = useIsTopmost()
  const { viewMode, isViewModeLoaded, toggleViewMode } = useViewMode(isTablet)
  const [searchText, setSearchText] = useState('')
  // The clearing sits in the effect's cleanup, so it runs when an operator leaves: on a change
  // from one id to another, or from an id to none. Going from none to an id clears nothing.
  const operatorId = useCurrentTeamMember()?.id
  // The next operator begins without a search.
  useEffect(() => (operatorId ? () => setSearchText('') : undefined), [operatorId])
  const [isLibraryReady, setLibraryReady] = useState(false)
  // The count goes up with every call, hiding included, and serves as the toast's key. From 0, a
  // message gives 1, hiding it gives 2, and the same message again gives 3, so a repeated message
  // still mounts a new toast with its own time. The updater form keeps the count right when two
  // calls fall in one render.
  const [toast, setToast] = useState({ message: '', count: 0 })
  const showToast = (message: string) => setToast(({ count }) => ({ message, count: count + 1 }))
  const { handleBarcodeScanResult, picker } = useBarcodeEntry(showToast)
  const cartPanel = useRef<ComponentRef<typeof CartSidePanel>>(null)
  useReportOnce(isLibraryReady && isViewModeLoaded, () => onReady?.())
  useOfflineLog()
  useNewSale(() => setSearchText(''))

  // The text is cleared before the lookup because a scanner types its code into the search field;
  // left there, it would go on filtering the library. The lookup is not awaited, so its outcome
  // shows up later, through the toast or `picker`.
  const handleScan = (code: string) => {
    notifyPosActivity()
    setSearchText('')
    void handleBarcodeScanResult(code)
  }
  useSaleScans(handleScan, isInFront && isTopmost)
  // The camera still covers the sale, so the code waits until it has closed.
  useBarcodeScans(CAMERA_TARGET, addScan)
  // One element for both places: the top bar or the library gets it, and the other gets `false`. A
  // change of layout mounts the field anew, but the typed text survives because it is kept here.
  const searchField = <SearchField text={searchText} onChangeText={setSearchText} onBarcode={handleScan} />
  return (
    <SafeAreaView edges={['top']} style={[styles.screen, { backgroundColor: palette.background }]}>
      <View style={styles.main}>
        <TopBar
          searchField={isSearchInTopBar && searchField}
          viewMode={viewMode}
          toggleViewMode={toggleViewMode}
        />
        <LibraryTab
          searchQuery={searchText}
          viewMode={viewMode}
          mobileSearchBar={!isSearchInTopBar && searchField}
          onCheckoutPress={() => cartPanel.current?.present()}
          onReady={() => setLibraryReady(true)}
        />
        {/* Above the cart button, which leads to the payment. */}
        <View style={[styles.toast, !isTablet && { bottom: CART_BUTTON_HEIGHT }]}>
          {/* A key for each message: it must not vanish when the time of the last one is up. */}
          <SuccessToast
            key={toast.count}
            visible={toast.message !== ''}
            message={toast.message}
            onHide={() => showToast('')}
          />
        </View>
      </View>
      {/* Mounted at the same place in both layouts, so that turning the device does not cut off a payment. */}
      <View style={isTablet && [styles.cart, { borderColor: palette.borderColor }]}>
        <CartSidePanel
          ref={cartPanel}
          width={CART_WIDTH}
          displayMode={isTablet ? 'panel' : 'modal'}
          onToast={showToast}
          onScan={handleScan}
        />
      </View>
      {picker}
    </SafeAreaView>
  )
}

/**
 * The effect depends on the boolean rather than on the network state, so changes that leave
 * reachability as it was log nothing more. Coming back online is not logged either.
 */
function useOfflineLog() {
  const isReachable = isReachableState(useNetwork())
  useEffect(() => {
    if (!isReachable) {
      console.log('Device is offline, POS interface in offline mode')
    }
  }, [isReachable])
}

/**
 * `main` takes the width the cart leaves. With `box-none` the toast's full-width strip lets
 * touches through to the library, while the toast itself can still be touched.
 */
const styles = StyleSheet.create({
  screen: { flex: 1, flexDirection: 'row' },
  main: { flex: 1 },
  cart: { width: CART_WIDTH, borderLeftWidth: 1 },
  toast: { position: 'absolute', left: 0, right: 0, bottom: 0, pointerEvents: 'box-none' },
})
