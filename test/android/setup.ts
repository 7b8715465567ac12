import { removeDatabases } from './native-halves'

jest.mock('expo-sqlite', () => require('./native-halves').sqlite)
jest.mock('expo-secure-store', () => require('./native-halves').secureStore)
jest.mock('expo-crypto', () => require('./native-halves').crypto)
jest.mock('expo-camera', () => require('./native-halves').camera)
jest.mock('expo-contacts', () => require('./native-halves').contacts)
jest.mock('react-native/Libraries/PermissionsAndroid/NativePermissionsAndroid', () => require('./native-halves').permissions)

afterAll(removeDatabases)
