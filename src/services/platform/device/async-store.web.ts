import { lastingStorage } from './lasting-storage.web'

export const asyncStore = {
  getItem: async (key: string) => lastingStorage.getItem(key),
  setItem: async (key: string, value: string) => lastingStorage.setItem(key, value),
  removeItem: async (key: string) => lastingStorage.removeItem(key),
}
