import type { CatalogSnapshot } from '@/types/catalog-snapshot'
import { hashText } from '@/utils/hash'
import { forEachInSlices } from '@/utils/in-slices'

export type CatalogSnapshotBody = Omit<
  CatalogSnapshot,
  'schemaVersion' | 'generation' | 'fetchedAt' | 'checksum'
>

const toHex = (hash: number) => (hash >>> 0).toString(16).padStart(8, '0')

export const checksumOfText = (text: string): string => toHex(hashText(text))

/** Of the body as compact JSON. That text has many megabytes and is never built as a whole. */
export async function checksumOf(body: CatalogSnapshotBody): Promise<string> {
  let hash = hashText('')
  const add = (text: string) => void (hash = hashText(text, hash))
  for (const [position, [field, value]] of Object.entries(body).entries()) {
    add(`${position ? ',' : '{'}"${field}":`)
    if (Array.isArray(value)) {
      add('[')
      await forEachInSlices<object>(value, (row, index) => add((index ? ',' : '') + JSON.stringify(row)))
      add(']')
    } else {
      add(JSON.stringify(value))
    }
  }
  add('}')
  return toHex(hash)
}
