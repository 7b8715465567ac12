import { StyleSheet, View } from 'react-native'

import { Column } from '@/components/ui/layout'
import { Waiting } from '@/components/ui/list/QueryView'
import { ModalLayer } from '@/components/ui/ModalLayer'
import { ProgressBar } from '@/components/ui/ProgressBar'
import { usePalette } from '@/hooks/theme/usePalette'
import type { ImportProgress } from '@/services/domain/item-import/store-rows'
import { numberFormat } from '@/utils/number-format'

const textOf = ({ done, total }: ImportProgress) =>
  `Importing... ${numberFormat().format(done)} of ${numberFormat().format(total)}`

/** Cannot be dismissed. There is no progress while the file is read. */
export function ImportCover({ progress }: { progress: ImportProgress | null }) {
  const { background } = usePalette()
  return (
    <ModalLayer transparent={false} label="Importing...">
      <View style={[styles.cover, { backgroundColor: background }]}>
        <Column gap={0} padding="lg" style={styles.middle}>
          <Waiting text={progress ? textOf(progress) : 'Reading file...'} />
          <ProgressBar label="Import progress" share={progress ? progress.done / progress.total : 0} />
        </Column>
      </View>
    </ModalLayer>
  )
}

const styles = StyleSheet.create({
  cover: { flex: 1, alignItems: 'center', justifyContent: 'center' },
  middle: { width: '100%', maxWidth: 420 },
})
