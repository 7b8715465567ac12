import type { ReactNode } from 'react'
import { Platform, StyleSheet, View } from 'react-native'

import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { usePalette } from '@/hooks/theme/usePalette'

import { TakeBack } from './TakeBack'

interface CoveringDetailProps {
  master: ReactNode
  /** Nothing while none is chosen. */
  detail: ReactNode
}

interface MasterDetailProps extends CoveringDetailProps {
  /** On a tablet, where the detail will be. */
  placeholder?: ReactNode
  /** On a phone, where the header of the detail needs an arrow that does it. Not needed on tablets. */
  onCloseDetail?: () => void
  masterWidth?: number
}

/** On a tablet, too, the detail covers the list, which keeps its search and its place. The detail takes Back itself. */
export const CoveringDetail = (panes: CoveringDetailProps) => <Panes {...panes} masterWidth={null} />

/** Side by side on a tablet. On a phone the detail covers the list. */
export function MasterDetail({ masterWidth = 340, ...panes }: MasterDetailProps) {
  return <Panes {...panes} masterWidth={useIsTablet() ? masterWidth : null} />
}

interface PanesProps extends Omit<MasterDetailProps, 'masterWidth'> {
  /** Null where the detail covers the list. */
  masterWidth: number | null
}

/** Draws both layouts, so that a window that is made narrower keeps what was typed into a form. */
function Panes({ master, detail, placeholder, onCloseDetail, masterWidth }: PanesProps) {
  const { borderColor, background } = usePalette()
  const isBeside = masterWidth !== null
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
