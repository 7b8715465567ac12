import type { ReactNode } from 'react'
import { StyleSheet, View } from 'react-native'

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
}

/** Side by side on a tablet. On a phone the detail covers the list, which keeps its search and its place. */
export function MasterDetail({
  master,
  detail,
  placeholder,
  onCloseDetail,
  masterWidth = 340,
}: MasterDetailProps) {
  const { borderColor, background } = usePalette()
  const isTablet = useIsTablet()
  const isCovered = !isTablet && Boolean(detail)

  return (
    <View style={styles.both}>
      {/* Before the detail, so that a form in it is asked first. */}
      {isCovered && onCloseDetail && <TakeBack onBack={onCloseDetail} />}
      <View
        aria-hidden={isCovered}
        style={
          isTablet
            ? [styles.side, { width: masterWidth, borderColor }]
            : [styles.fill, isCovered && styles.covered]
        }
      >
        {master}
      </View>
      {(isTablet || isCovered) && (
        <View style={[isTablet ? styles.fill : StyleSheet.absoluteFill, { backgroundColor: background }]}>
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
  covered: { opacity: 0 },
  placeholder: { flex: 1, justifyContent: 'center' },
})
