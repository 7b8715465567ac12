// The write-ahead log: the newest state of pages that have not yet come to the file. On a young register that is all of
// them. Each frame is a page behind a head of its own.

/** SQLite's own choice for every new file; the head, where it is written, may be what is damaged. */
export const pageSize = 4096

export const view = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)

const logHead = 32
const frameHead = 24

interface Frame {
  number: number
  page: Uint8Array
  isSound: boolean
  /** The last one of a transaction. */
  isCommit: boolean
}

/** Those of the present round: behind them may be frames of an earlier one, whose pages have come to the file. */
function listFrames(log: Uint8Array): { frames: Frame[]; isHeadSound: boolean } {
  if (log.length < logHead + frameHead + pageSize) return { frames: [], isHeadSound: true }
  const words = view(log)
  const roundAt = (start: number) => `${words.getUint32(start)} ${words.getUint32(start + 4)}`
  const starts: number[] = []
  for (let start = logHead; start + frameHead + pageSize <= log.length; start += frameHead + pageSize)
    starts.push(start)

  // Each sum counts on from the one before.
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
    // Behind a damaged frame there is no sum to count on from.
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
 * SQLite reads a log as far as it is sound, and writes over the rest without a word. What was being written when the
 * power went may rightly be half there, but nothing was written behind it.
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

/** In the byte order of the processor, as SQLite does: a log of 4 MB is checked at every start. */
function addUp([first, second]: Sum, bytes: Uint8Array, start: number, end: number): Sum {
  const words = new Uint32Array(bytes.buffer, bytes.byteOffset + start, (end - start) / 4)
  for (let index = 0; index < words.length; index += 2) {
    first = (first + words[index]! + second) >>> 0
    second = (second + words[index + 1]! + first) >>> 0
  }
  return [first, second]
}
