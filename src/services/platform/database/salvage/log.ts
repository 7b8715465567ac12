// SQLite's write-ahead log. It has the newest version of pages that are not written to the file yet. On a new
// register that is all of them. Each frame is a header and a page.

/** SQLite's default. The file's header says it too, but may be damaged. */
export const pageSize = 4096

export const view = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)

const logHead = 32
const frameHead = 24

interface Frame {
  number: number
  page: Uint8Array
  isSound: boolean
  /** It ends a transaction. */
  isCommit: boolean
}

/**
 * The frames of the present round. SQLite writes the log again from its start, so frames of an earlier round may
 * follow. Their pages are already in the file.
 */
function listFrames(log: Uint8Array): { frames: Frame[]; isHeadSound: boolean } {
  if (log.length < logHead + frameHead + pageSize) return { frames: [], isHeadSound: true }
  const words = view(log)
  const roundAt = (start: number) => `${words.getUint32(start)} ${words.getUint32(start + 4)}`
  const starts: number[] = []
  for (let start = logHead; start + frameHead + pageSize <= log.length; start += frameHead + pageSize)
    starts.push(start)

  // Each checksum continues from the one before.
  const isContinued = (sum: Sum, start: number) => {
    const page = start + frameHead
    const found = addUp(addUp(sum, log, start, start + 8), log, page, page + pageSize)
    return isEqual(found, sumAt(words, start + 16))
  }
  const isHeadSound = isEqual(addUp([0, 0], log, 0, 24), sumAt(words, 24))
  const firstSound = () =>
    starts
      .slice(1)
      .find((start) => words.getUint32(start) > 0 && isContinued(sumAt(words, start - pageSize - 8), start))
  const round = roundAt(isHeadSound ? 16 : (firstSound() ?? logHead) + 8)
  const end = starts.map((start) => roundAt(start + 8)).lastIndexOf(round) + 1

  let sum = isHeadSound ? sumAt(words, 24) : null
  const frames = starts.slice(0, end).map((start) => {
    // After a damaged frame there is no checksum to continue from.
    const isSound = roundAt(start + 8) === round && (!sum || isContinued(sum, start))
    sum = isSound ? sumAt(words, start + 16) : null
    return {
      number: words.getUint32(start),
      page: log.subarray(start + frameHead, start + frameHead + pageSize),
      isSound,
      isCommit: words.getUint32(start + 4) > 0,
    }
  })
  return { frames, isHeadSound }
}

/**
 * SQLite silently ignores everything after a damaged frame and overwrites it. A frame that was being written during a
 * power cut is incomplete too, but then no sound transaction follows it.
 */
export function isLogDamaged(log: Uint8Array): boolean {
  const { frames, isHeadSound } = listFrames(log)
  const firstDamaged = frames.findIndex(({ isSound }) => !isSound)
  const behind = firstDamaged < 0 ? [] : frames.slice(firstDamaged, -1)
  return !isHeadSound || behind.some(({ isSound, isCommit }) => isSound && isCommit)
}

export function readLog(log: Uint8Array): Map<number, Uint8Array> {
  const committed = new Map<number, Uint8Array>()
  let waiting: Frame[] = []
  for (const frame of listFrames(log).frames) {
    if (!frame.isSound) continue
    waiting.push(frame)
    if (!frame.isCommit) continue
    for (const { number, page } of waiting) committed.set(number, page)
    waiting = []
  }
  return committed
}

type Sum = [number, number]

const sumAt = (words: DataView, start: number): Sum => [words.getUint32(start), words.getUint32(start + 4)]
const isEqual = (one: Sum, other: Sum) => one[0] === other[0] && one[1] === other[1]

/** In the processor's byte order, as SQLite does. It must be fast, since every start checks a log of up to 4 MB. */
function addUp([first, second]: Sum, bytes: Uint8Array, start: number, end: number): Sum {
  const words = new Uint32Array(bytes.buffer, bytes.byteOffset + start, (end - start) / 4)
  for (let index = 0; index < words.length; index += 2) {
    first = (first + words[index]! + second) >>> 0
    second = (second + words[index + 1]! + first) >>> 0
  }
  return [first, second]
}
