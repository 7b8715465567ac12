// A passkey belongs to the business web host, and a browser gives it to no other site.

export const supportsNativeAndroidPasskeys = (): boolean => false

export const loadNativePasskeyModule = () => null
