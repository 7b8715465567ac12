import { useState } from 'react'

import { useBarcodeScans } from '@/components/item-editor/barcode-scans'
import { ScanButton } from '@/components/item-editor/ScanButton'
import type { ListSearch } from '@/components/ui/list/QueryList'
import { validateBarcode } from '@/services/domain/pos-service/barcodes'
import { useFilters, useSetSearchQuery } from '@/store/useAppStore'

const target = 'items-tab-search'

/** The inventory's one search text, typed, from a keyboard scanner or from the camera. */
export function useScanSearch() {
  const { searchQuery } = useFilters()
  const setSearchQuery = useSetSearchQuery()
  const [selection, setSelection] = useState<{ start: number; end: number }>()
  useBarcodeScans(target, setSearchQuery)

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
