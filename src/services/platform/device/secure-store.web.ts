import { lastingStorage } from './lasting-storage.web'

// A browser has no secure store. Whoever can run scripts on the page or open its profile can read these values. The
// prefix tells a secret from the ordinary value with the same name.
const PREFIX = 'secure:'

export const secureStore = {
  getItem: async (key: string) => lastingStorage.getItem(PREFIX + key),
  setItem: async (key: string, value: string) => lastingStorage.setItem(PREFIX + key, value),
  removeItem: async (key: string) => lastingStorage.removeItem(PREFIX + key),
}
