import type { FastStore } from './fast-store'
import { lastingStorage } from './lasting-storage.web'

export function openFastStore(id: string): FastStore {
  const prefix = `${id}\\`
  const getAllKeys = () =>
    lastingStorage
      .getAllKeys()
      .filter((key) => key.startsWith(prefix))
      .map((key) => key.slice(prefix.length))
  getAllKeys() // throws where the browser stores nothing
  return {
    getString: (key) => lastingStorage.getItem(prefix + key) ?? undefined,
    set: (key, value) => lastingStorage.setItem(prefix + key, value),
    remove: (key) => lastingStorage.removeItem(prefix + key),
    getAllKeys,
  }
}
