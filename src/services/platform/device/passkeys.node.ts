let bridge: object | null = null

/** Node has no credential manager: whoever runs the app there may bring one. */
export function attachCredentialManager(manager: object | null): void {
  bridge = manager
}

export const supportsNativeAndroidPasskeys = (): boolean => bridge !== null

export const loadNativePasskeyModule = () => bridge
