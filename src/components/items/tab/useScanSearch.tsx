import { useState } from 'react'
import { useStore } from 'zustand'

import { useBarcodeScans } from '@/components/item-editor/barcode-scans'
import { ScanButton } from '@/components/item-editor/ScanButton'
import { useIsTopmost } from '@/components/ui/layers'
import type { ListSearch } from '@/components/ui/list/QueryList'
import { useScans } from '@/components/ui/scans'
import { useIsInFront } from '@/hooks/useIsInFront'
import { validateBarcode } from '@/services/domain/pos-service/barcodes'
import { pinPad } from '@/services/platform/device/alert-queue'
import { useFilters, useSetSearchQuery } from '@/store/useAppStore'

const target = 'items-tab-search'

/** The inventory's one search text, typed, from a keyboard scanner or from the camera. */
export function useScanSearch() {
  const { searchQuery } = useFilters()
  const setSearchQuery = useSetSearchQuery()
  const [selection, setSelection] = useState<{ start: number; end: number }>()
  useBarcodeScans(target, setSearchQuery)
  // With no field focused, a scanner's Enter would press the last used button: "Create", or the row of another item.
  const isInFront = useIsInFront()
  const isTopmost = useIsTopmost()
  const isPadAway = useStore(pinPad, (state) => state === 'away')
  useScans(setSearchQuery, isInFront && isTopmost && isPadAway)

  /** The field keeps the focus, with the code selected: the next scan takes its place. */
  function takeCode(submitted: string) {
    const code = submitted.trim()
    if (!validateBarcode(code)) return
    setSearchQuery(code)
    setSelection({ start: 0, end: code.length })
  }

  return {
    placeholder: 'Search or scan',
    value: searchQuery,
    onChange(text) {
      setSelection(undefined)
      setSearchQuery(text)
    },
    field: {
      selection,
      onSelectionChange: () => setSelection(undefined),
      onSubmitEditing: ({ nativeEvent }) => takeCode(nativeEvent.text),
      submitBehavior: 'submit',
      // The browser knows only this older name.
      blurOnSubmit: false,
      action: <ScanButton target={target} />,
    },
  } satisfies ListSearch<never>
}
