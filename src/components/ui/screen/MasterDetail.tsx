import type { ReactNode } from 'react'
import { Platform, StyleSheet, View } from 'react-native'

import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { usePalette } from '@/hooks/theme/usePalette'

import { TakeBack } from './TakeBack'

interface MasterDetailProps {
  master: ReactNode
  /** Nothing while none is chosen. On a phone its header needs an arrow that does `onCloseDetail`. */
  detail: ReactNode
  /** On a tablet, where the detail will be. */
  placeholder?: ReactNode
  /** Not needed by a screen that uses this on tablets only. */
  onCloseDetail?: () => void
  masterWidth?: number
  /** The detail covers the list on a tablet, too. */
  alwaysCovers?: boolean
}

/** Side by side on a tablet. On a phone the detail covers the list, which keeps its search and its place. */
export function MasterDetail({
  master,
  detail,
  placeholder,
  onCloseDetail,
  masterWidth = 340,
  alwaysCovers = false,
}: MasterDetailProps) {
  const { borderColor, background } = usePalette()
  const isBeside = useIsTablet() && !alwaysCovers
  const isCovered = !isBeside && Boolean(detail)

  return (
    <View style={styles.both}>
      {/* Before the detail, so that a form in it is asked first. */}
      {isCovered && onCloseDetail && <TakeBack onBack={onCloseDetail} />}
      <View
        aria-hidden={isCovered}
        style={
          isBeside
            ? [styles.side, { width: masterWidth, borderColor }]
            : [styles.fill, isCovered && styles.covered]
        }
      >
        {master}
      </View>
      {(isBeside || isCovered) && (
        <View style={[isBeside ? styles.fill : StyleSheet.absoluteFill, { backgroundColor: background }]}>
          {detail || <View style={styles.placeholder}>{placeholder}</View>}
        </View>
      )}
    </View>
  )
}

const styles = StyleSheet.create({
  both: { flex: 1, flexDirection: 'row' },
  side: { maxWidth: '45%', borderRightWidth: 1 },
  fill: { flex: 1, minWidth: 0 },
  // In a browser the Tab key would else lead into the covered list.
  covered: { opacity: 0, ...(Platform.OS === 'web' && { visibility: 'hidden' }) },
  placeholder: { flex: 1, justifyContent: 'center' },
})
