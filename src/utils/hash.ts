const OFFSET_BASIS = 2166136261
const PRIME = 16777619

// Looking up `Math.imul` for every character takes twice as long on Android.
const { imul } = Math

/** 32-bit FNV-1a over UTF-16 code units. `before` is the hash of the text before. */
export function hashText(text: string, before = OFFSET_BASIS): number {
  let hash = before
  const { length } = text
  for (let index = 0; index < length; index++) hash = imul(hash ^ text.charCodeAt(index), PRIME)
  return hash
}
