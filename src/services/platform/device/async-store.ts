import AsyncStorage from '@react-native-async-storage/async-storage'

/** Text values under text keys, read and written asynchronously. */
export const asyncStore = {
  getItem: (key: string) => AsyncStorage.getItem(key),
  setItem: (key: string, value: string) => AsyncStorage.setItem(key, value),
  removeItem: (key: string) => AsyncStorage.removeItem(key),
}
