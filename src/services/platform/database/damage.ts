import { messageOf } from '@/utils/errors'

/** SQLite has found the file itself to be broken. A text that is no JSON is "malformed" too, and harmless. */
export const isDamage = (error: unknown): boolean =>
  /disk image is malformed|malformed database schema|file is not a database/i.test(messageOf(error))

export const isDiskFull = (error: unknown): boolean => /disk is full/i.test(messageOf(error))

/** The disk, or in a browser its storage, does not give what it should. That may pass. */
export const isDiskFailure = (error: unknown): boolean => /disk I\/O error/i.test(messageOf(error))
