import { createMMKV } from 'react-native-mmkv'

/** Text values under text keys, read and written at once. */
export interface FastStore {
  getString(key: string): string | undefined
  set(key: string, value: string): void
  remove(key: string): void
  getAllKeys(): string[]
}

/** Throws when the device has no such store. */
export const openFastStore = (id: string): FastStore => createMMKV({ id })
