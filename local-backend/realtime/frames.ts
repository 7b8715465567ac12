/** A message of the Phoenix protocol, version 2. */
export interface Frame {
  joinRef: string | null
  ref: string | null
  topic: string
  event: string
  payload: Record<string, unknown>
}

/** A broadcast. Its payload passes through unchanged. */
export interface Broadcast {
  joinRef: string | null
  ref: string | null
  topic: string
  event: string
  isJson: boolean
  payload: Buffer
}

const FROM_CLIENT = 3
const TO_CLIENT = 4

/**
 * The order of the array is the protocol, as its parts have no names. `encodeFrame('room', 'x',
 * {})` gives `[null,null,"room","x",{}]`.
 */
export function encodeFrame(topic: string, event: string, payload: object, ref: Partial<Frame> = {}): string {
  return JSON.stringify([ref.joinRef ?? null, ref.ref ?? null, topic, event, payload])
}

export function decodeFrame(text: string): Frame {
  const [joinRef, ref, topic, event, payload] = JSON.parse(text) as [
    string | null,
    string | null,
    string,
    string,
    Record<string, unknown> | null,
  ]
  return { joinRef, ref, topic, event, payload: payload ?? {} }
}

/** Header: kind, four lengths, length of the metadata, encoding; then the four texts and the payload. */
export function decodeBroadcast(bytes: Buffer): Broadcast | null {
  // Anything of another kind, or shorter than the seven bytes of the header, gives null.
  if (bytes[0] !== FROM_CLIENT || bytes.length < 7) return null
  let end = 7
  // Arguments are evaluated from left to right, so the old `end` is the start and the raised one
  // the stop. A first text of 2 bytes is read from 7 to 9, and the next begins at 9.
  const next = (length: number) => bytes.toString('utf8', end, (end += length))
  const [joinRef, ref, topic, event] = [bytes[1]!, bytes[2]!, bytes[3]!, bytes[4]!].map(next)
  // The metadata are skipped by their length in byte 5. The payload is a view of the received
  // bytes, not a copy.
  return {
    joinRef: joinRef || null,
    ref: ref || null,
    topic: topic!,
    event: event!,
    isJson: bytes[6] === 1,
    payload: bytes.subarray(end + bytes[5]!),
  }
}

export function encodeBroadcast({
  topic,
  event,
  isJson,
  payload,
}: Pick<Broadcast, 'topic' | 'event' | 'isJson' | 'payload'>): Buffer {
  const texts = [Buffer.from(topic), Buffer.from(event)]
  // Lengths count bytes, not characters, and each has one byte, so topic and event may have at
  // most 255. The zero says that no metadata follow.
  const header = Buffer.from([TO_CLIENT, texts[0]!.length, texts[1]!.length, 0, isJson ? 1 : 0])
  return Buffer.concat([header, ...texts, payload])
}
