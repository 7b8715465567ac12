// SQLite reads nothing from a file with a damaged header, and stops at the first damaged page of any other. But each
// page can be read by itself: https://www.sqlite.org/fileformat2.html

import { pageSize, readLog, view } from './log'

export type StoredValue = string | number | null

export interface StoredRow {
  rowid: number
  values: StoredValue[]
}

/** Reads the rows of one page of a table, without those that are incomplete. */
export type PageReader = () => StoredRow[]

/** One reader for each page. The rows of a year would not fit into the memory of a cheap tablet. */
export function listTablePages(file: Uint8Array, log?: Uint8Array): PageReader[] {
  const pages = new Map<number, Uint8Array>()
  for (let start = 0; start + pageSize <= file.length; start += pageSize) {
    pages.set(start / pageSize + 1, file.subarray(start, start + pageSize))
  }
  if (log) for (const [number, page] of readLog(log)) pages.set(number, page)
  const free = findFreePages(pages)
  return [...pages].flatMap(([number, page]) =>
    free.has(number) ? [] : [() => readTablePage(pages, number, page)],
  )
}

// Pages

/** Free pages still contain deleted rows. The pages that list them are recognised by their form. */
function findFreePages(pages: Map<number, Uint8Array>): Set<number> {
  const free = new Set<number>()
  for (const page of pages.values()) {
    const words = view(page)
    const count = words.getUint32(4)
    if (count > pageSize / 4 - 2 || (words.getUint32(0) !== 0 && !pages.has(words.getUint32(0)))) continue
    const listed = Array.from({ length: count }, (_, index) => words.getUint32(8 + 4 * index))
    if (listed.every((number) => number > 1 && pages.has(number)))
      for (const number of listed) free.add(number)
  }
  return free
}

function readTablePage(pages: Map<number, Uint8Array>, number: number, page: Uint8Array): StoredRow[] {
  const start = number === 1 ? 100 : 0 // after the file's header
  const words = view(page)
  const isOfTable = page[start] === 13
  const count = words.getUint16(start + 3)
  if (!isOfTable || start + 8 + 2 * count > pageSize) return []
  return Array.from({ length: count }, (_, index) => words.getUint16(start + 8 + 2 * index)).flatMap(
    (cell) => {
      try {
        return [readRow(pages, page, cell)]
      } catch {
        return []
      }
    },
  )
}

// Rows

/** Reads a number of one to nine bytes, and where it ends. */
function readVarint(bytes: Uint8Array, at: number): [value: number, end: number] {
  let value = 0
  for (let index = 0; index < 9; index++) {
    const byte = bytes[at + index]
    if (byte === undefined) throw new RangeError('The row ends too early')
    if (index === 8) return [value * 256 + byte, at + 9]
    value = value * 128 + (byte & 127)
    if (byte < 128) return [value, at + index + 1]
  }
  throw new RangeError('Out of reach')
}

function readRow(pages: Map<number, Uint8Array>, page: Uint8Array, cell: number): StoredRow {
  const [size, afterSize] = readVarint(page, cell)
  const [rowid, start] = readVarint(page, afterSize)
  return { rowid, values: readValues(readContent(pages, page, start, size)) }
}

/** A long row continues on other pages, each of which names the next. */
function readContent(pages: Map<number, Uint8Array>, page: Uint8Array, start: number, size: number) {
  const most = pageSize - 35
  const least = Math.floor(((pageSize - 12) * 32) / 255) - 23
  const rest = least + ((size - least) % (pageSize - 4))
  const here = size <= most ? size : rest <= most ? rest : least
  if (start + here + (size > here ? 4 : 0) > pageSize || size > pages.size * pageSize)
    throw new RangeError('The row is longer than its page')
  if (size === here) return page.subarray(start, start + size)
  const content = new Uint8Array(size)
  content.set(page.subarray(start, start + here))
  let next = view(page).getUint32(start + here)
  for (let filled = here; filled < size; filled += pageSize - 4) {
    const more = pages.get(next)
    if (!more) throw new RangeError('The row goes on in a page that is not there')
    content.set(more.subarray(4, 4 + size - filled), filled)
    next = view(more).getUint32(0)
  }
  return content
}

const text = new TextDecoder('utf-8', { fatal: true, ignoreBOM: true })
const bytesOfInteger = [0, 1, 2, 3, 4, 6, 8]

function readValues(content: Uint8Array): StoredValue[] {
  const words = view(content)
  const [headSize, afterSize] = readVarint(content, 0)
  const values: StoredValue[] = []
  let at = headSize
  const take = (length: number) => {
    if (at + length > content.length) throw new RangeError('The row ends too early')
    at += length
    return at - length
  }
  for (let next = afterSize; next < headSize;) {
    const [type, end] = readVarint(content, next)
    next = end
    if (type === 0) values.push(null)
    else if (type <= 6) values.push(readInteger(words, take(bytesOfInteger[type]!), bytesOfInteger[type]!))
    else if (type === 7) values.push(words.getFloat64(take(8)))
    else if (type === 8 || type === 9) values.push(type - 8)
    else if (type >= 13 && type % 2 === 1) {
      const length = (type - 13) / 2
      const start = take(length)
      values.push(text.decode(content.subarray(start, start + length)))
    } else throw new RangeError('No table of the register holds such a value')
  }
  if (at !== content.length) throw new RangeError('The row is longer than its values')
  return values
}

function readInteger(words: DataView, at: number, size: number): number {
  let value = words.getInt8(at)
  for (let index = 1; index < size; index++) value = value * 256 + words.getUint8(at + index)
  return value
}
