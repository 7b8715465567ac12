let bridge: object | null = null

/** Node has no credential manager. A test can bring one. */
export function attachCredentialManager(manager: object | null): void {
  bridge = manager
}

export const supportsNativeAndroidPasskeys = (): boolean => bridge !== null

export const loadNativePasskeyModule = () => bridge
