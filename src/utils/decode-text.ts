/** Windows-1252 from 0x80 to 0x9f. A blank means that there is no letter. */
const WINDOWS_LETTERS = '€ ‚ƒ„…†‡ˆ‰Š‹Œ Ž  ‘’“”•–—˜™š›œ žŸ'

const CHUNK = 8192

/** Android's engine can only decode UTF-8. */
function textOf(length: number, codeAt: (index: number) => number): string {
  const parts: string[] = []
  for (let start = 0; start < length; start += CHUNK) {
    const size = Math.min(CHUNK, length - start)
    parts.push(String.fromCharCode(...Array.from({ length: size }, (_, index) => codeAt(start + index))))
  }
  return parts.join('')
}

function decodeUtf16(bytes: Uint8Array, isLittleEndian: boolean): string {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  return textOf(bytes.length >> 1, (index) => view.getUint16(index * 2, isLittleEndian))
}

const letterOf = (byte: number) => (byte >> 5 === 4 ? WINDOWS_LETTERS.charCodeAt(byte - 0x80) : byte)

function decodeWindows(bytes: Uint8Array): string {
  const hasGap = bytes.some((byte) => byte >= 0x80 && letterOf(byte) === 0x20)
  // If one letter of a UTF-8 text is broken, it must not be read as Windows-1252, where "ü" becomes "Ã¼".
  const hasUtf8 = bytes.some((byte, index) => byte >> 1 === 0x61 && (bytes[index + 1] ?? 0) >> 6 === 2)
  if (hasGap || hasUtf8) throw new Error('The encoding of the text is unknown.')
  return textOf(bytes.length, (index) => letterOf(bytes[index]!))
}

/** Text from a spreadsheet or an editor: UTF-8, UTF-16 or Windows-1252, by what is in it. */
export function decodeText(bytes: Uint8Array): string {
  const [first, second] = bytes
  // Without a byte order mark the first letter decides: half of a plain letter is 0.
  const isLittleEndian = (first === 0xff && second === 0xfe) || second === 0
  const isBigEndian = (first === 0xfe && second === 0xff) || first === 0
  if (isLittleEndian || isBigEndian) return decodeUtf16(bytes, isLittleEndian).replace(/^\ufeff/, '')
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(bytes).replace(/^\ufeff/, '')
  } catch {
    return decodeWindows(bytes)
  }
}
