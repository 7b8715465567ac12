// A passkey belongs to the site of the business, and a browser hands it to no other site.

export const supportsNativeAndroidPasskeys = (): boolean => false

export const loadNativePasskeyModule = () => null
