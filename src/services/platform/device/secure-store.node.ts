import { openTextFile } from './text-file.node'

const values = openTextFile('secure-store')

export const secureStore = {
  getItem: async (key: string) => values.get(key) ?? null,
  setItem: async (key: string, value: string) => values.set(key, value),
  removeItem: async (key: string) => values.remove(key),
}
