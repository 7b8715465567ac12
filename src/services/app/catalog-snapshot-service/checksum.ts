import type { CatalogSnapshot } from '@/types/catalog-snapshot'
import { forEachInSlices } from '@/utils/in-slices'

export type CatalogSnapshotBody = Omit<
  CatalogSnapshot,
  'schemaVersion' | 'generation' | 'fetchedAt' | 'checksum'
>

const OFFSET_BASIS = 2166136261
const PRIME = 16777619

// Looking it up for every character doubles the time where nothing is compiled, as on Android.
const { imul } = Math

/** 32-bit FNV-1a over UTF-16 code units; it goes on from the hash of the text before. */
function hashText(text: string, before = OFFSET_BASIS): number {
  let hash = before
  const { length } = text
  for (let index = 0; index < length; index++) hash = imul(hash ^ text.charCodeAt(index), PRIME)
  return hash
}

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
