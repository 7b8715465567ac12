import type { FastStore } from './fast-store'
import { openTextFile } from './text-file.node'

export function openFastStore(id: string): FastStore {
  const values = openTextFile(id)
  return { getString: values.get, set: values.set, remove: values.remove, getAllKeys: values.keys }
}
