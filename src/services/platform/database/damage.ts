import { messageOf } from '@/utils/errors'

/** SQLite has found the file itself to be broken. A text that is no JSON is "malformed" too, and harmless. */
export const isDamage = (error: unknown): boolean =>
  /disk image is malformed|malformed database schema|file is not a database/i.test(messageOf(error))

export const isDiskFull = (error: unknown): boolean => /disk is full/i.test(messageOf(error))

/** The disk, or in a browser its storage, does not give what it should. That may pass. */
export const isDiskFailure = (error: unknown): boolean => /disk I\/O error/i.test(messageOf(error))

export const NO_ROOM =
  'The storage of this device is full. Delete photos, videos or apps that nobody needs, then try again.'
const NO_STORAGE =
  'The storage of this device does not answer. Try again. If that does not help, restart the device.'

/** What a cashier can do about it, where the disk refuses its service. Any other failure stays as it is. */
export function inWordsForTheUser(error: unknown): unknown {
  const words = isDiskFull(error) ? NO_ROOM : isDiskFailure(error) && NO_STORAGE
  return words ? new Error(words, { cause: error }) : error
}
