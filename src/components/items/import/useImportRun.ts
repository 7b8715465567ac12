import { useState } from 'react'

import { confirm } from '@/components/ui/confirm'
import { usePermissionGuard } from '@/components/ui/usePermissionGuard'
import { useItemImport } from '@/hooks/queries/useItemImport'
import { pickImportFile } from '@/services/domain/item-import/import-file'
import type { ImportProgress } from '@/services/domain/item-import/store-rows'
import { showAlert } from '@/services/platform/device/alert'
import type { PickedFile } from '@/types/files'
import { reasonOf } from '@/utils/errors'

const OVERWRITE_QUESTION = {
  title: 'Overwrite items?',
  message:
    'This will delete all existing items in your catalog and replace them with the items from the file. This action cannot be undone.',
  confirmText: 'Overwrite',
  isDestructive: true,
}

/** From the picked file to the results. Picking starts the run; after a failure the file stays for another. */
export function useImportRun(overwrite: boolean) {
  const may = usePermissionGuard('inventory')
  const { mutateAsync, isPending, data } = useItemImport()
  const [file, setFile] = useState<PickedFile | null>(null)
  const [progress, setProgress] = useState<ImportProgress | null>(null)

  async function start(chosen: PickedFile) {
    if (overwrite && !may('delete', "You don't have permission to delete items.")) return
    if (overwrite && !(await confirm(OVERWRITE_QUESTION))) return setFile(null)
    setProgress(null)
    await mutateAsync({ file: chosen, overwrite, onProgress: setProgress }).catch((error) =>
      showAlert('Import Error', reasonOf(error, 'Something went wrong')),
    )
  }

  async function pick() {
    setFile(null)
    const picked = await pickImportFile().catch((error) =>
      console.error('[BulkImportModal] No file was picked:', error),
    )
    if (!picked) return
    setFile(picked)
    await start(picked)
  }

  return { file, progress, isRunning: isPending, results: data, pick, start }
}
