import * as SecureStore from 'expo-secure-store'

/** Secrets of this device. A key may hold letters, digits, ".", "-" and "_" only. */
export const secureStore = {
  getItem: (key: string) => SecureStore.getItemAsync(key),
  setItem: (key: string, value: string) => SecureStore.setItemAsync(key, value),
  removeItem: (key: string) => SecureStore.deleteItemAsync(key),
}
