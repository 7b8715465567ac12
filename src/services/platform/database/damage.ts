import { messageOf } from '@/utils/errors'

/** SQLite found the file to be damaged. (It also calls a text "malformed" that is not JSON.) */
export const isDamage = (error: unknown): boolean =>
  /disk image is malformed|malformed database schema|file is not a database/i.test(messageOf(error))

export const isDiskFull = (error: unknown): boolean => /disk is full/i.test(messageOf(error))

/** The disk, or a browser's storage, does not work at the moment. */
export const isDiskFailure = (error: unknown): boolean => /disk I\/O error/i.test(messageOf(error))

export const NO_ROOM =
  'The storage of this device is full. Delete photos, videos or apps that nobody needs, then try again.'
const NO_STORAGE =
  'The storage of this device does not answer. Try again. If that does not help, restart the device.'

/** Tells a cashier what to do when the disk is full or fails. Other errors stay as they are. */
export function inWordsForTheUser(error: unknown): unknown {
  const words = isDiskFull(error) ? NO_ROOM : isDiskFailure(error) && NO_STORAGE
  return words ? new Error(words, { cause: error }) : error
}
