import { md5 } from '@noble/hashes/legacy.js'
import { bytesToHex, utf8ToBytes } from '@noble/hashes/utils.js'

/** The same id for the same text, here and on the backend. So something that is sent twice is recognised. */
export const uuidOf = (text: string): string =>
  bytesToHex(md5(utf8ToBytes(text))).replace(/^(.{8})(.{4}).(.{3}).(.{3})(.{12})$/, '$1-$2-3$3-8$4-$5')
