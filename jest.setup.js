// These native modules throw when they are imported in a test.
require('react-native-gesture-handler/jestSetup')
jest.mock('react-native-nitro-modules', () => ({ NitroModules: {} })) // react-native-mmkv then uses its own mock
jest.mock('@react-native-async-storage/async-storage', () =>
  require('@react-native-async-storage/async-storage/jest/async-storage-mock'),
)
jest.mock('@react-native-community/netinfo', () =>
  require('@react-native-community/netinfo/jest/netinfo-mock'),
)
jest.mock('react-native-safe-area-context', () => require('react-native-safe-area-context/jest/mock').default)
jest.mock('@react-native-google-signin/google-signin', () => ({
  GoogleSignin: { configure: jest.fn(), signIn: jest.fn() },
}))
jest.mock('react-native-passkeys', () => ({
  isSupported: () => false,
  create: jest.fn(),
  get: jest.fn(),
}))
jest.mock('expo-notifications', () => ({
  AndroidImportance: { MAX: 7 },
  getPermissionsAsync: async () => ({ granted: true }),
  getExpoPushTokenAsync: async () => ({ data: 'push-token' }),
  setNotificationHandler: jest.fn(),
  setNotificationChannelAsync: jest.fn(),
  scheduleNotificationAsync: jest.fn(),
  addNotificationReceivedListener: () => ({ remove: jest.fn() }),
}))
jest.mock('expo-contacts', () => ({
  getPermissionsAsync: async () => ({ granted: false }),
}))
jest.mock('expo-audio', () => ({
  useAudioPlayer: () => ({ play: jest.fn(), seekTo: jest.fn() }),
}))
jest.mock('expo-intent-launcher', () => ({ startActivityAsync: jest.fn() }))
jest.mock('expo-navigation-bar', () => ({
  getVisibilityAsync: async () => 'visible',
  setVisibilityAsync: jest.fn(),
  NavigationBar: { setStyle: jest.fn() },
}))
// React's development build asks for the time at every component it draws. React Native's stand-in would keep a record
// of each call.
performance.now = Date.now
// React Native's test environment hides Node's own.
const { TextDecoder, TextEncoder } = require('node:util')
Object.assign(globalThis, { TextDecoder, TextEncoder })
// Requests go to the backend through Node, since React Native's way needs a device.
const { runInThisContext } = require('node:vm')
for (const name of [
  'fetch',
  'Headers',
  'Request',
  'Response',
  'AbortController',
  'AbortSignal',
  'FormData',
]) {
  Object.defineProperty(globalThis, name, {
    value: runInThisContext(name),
    configurable: true,
    writable: true,
  })
}
globalThis.WebSocket = require('ws')
// Tests have no layout, and a list without a size shows no rows.
jest.mock('@shopify/flash-list/dist/recyclerview/utils/measureLayout', () => {
  const list = () => ({ x: 0, y: 0, width: 700, height: 5000 })
  return {
    ...jest.requireActual('@shopify/flash-list/dist/recyclerview/utils/measureLayout'),
    measureParentSize: list,
    measureFirstChildLayout: list,
    measureItemLayout: () => ({ x: 0, y: 0, width: 100, height: 100 }),
  }
})
// Tests have no manifest with the app's scheme.
jest.mock('expo-linking', () => ({
  ...jest.requireActual('expo-linking'),
  createURL: (path) => `zolva://${path}`,
}))
// React Native's XMLHttpRequest lacks its native half in tests.
jest.mock('whatwg-fetch', () => ({ fetch: require('./src/services/platform/device/http.web').fetchWhole }))
