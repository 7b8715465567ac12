import type * as Bridge from 'react-native-passkeys'

export type PasskeyBridge = Pick<typeof Bridge, 'isSupported' | 'create' | 'get'>

export const supportsNativeAndroidPasskeys = (): boolean => true

/** Loaded only when needed: in a build without its native half, importing the library throws. */
export function loadNativePasskeyModule(): PasskeyBridge | null {
  try {
    // eslint-disable-next-line @typescript-eslint/no-require-imports
    return require('react-native-passkeys') as PasskeyBridge
  } catch (error) {
    console.warn('[Passkey] The native module did not load:', error)
    return null
  }
}
