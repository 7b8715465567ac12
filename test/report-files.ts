import { read, utils } from '@e965/xlsx'

import { sharedFiles } from '@/services/platform/device/files.node'

export const lastSharedFile = () => sharedFiles.at(-1)!

export const openSharedWorkbook = () => read(lastSharedFile().content, { type: 'array' })

/** The rows of every sheet of the workbook that was shared last, by the sheet's name. */
export function readSharedSheets(): Record<string, unknown[][]> {
  const { Sheets, SheetNames } = openSharedWorkbook()
  return Object.fromEntries(
    SheetNames.map((name) => [name, utils.sheet_to_json<unknown[]>(Sheets[name]!, { header: 1 })]),
  )
}
