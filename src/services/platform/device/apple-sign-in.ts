import { AppleAuthenticationScope, isAvailableAsync, signInAsync } from 'expo-apple-authentication'

/** Asks the user for their Apple account. Only Apple's own devices can. */
export async function requestAppleIdentityToken(): Promise<string | null> {
  if (!(await isAvailableAsync())) throw new Error('Signing in with Apple does not work on this device')
  const { identityToken } = await signInAsync({
    requestedScopes: [AppleAuthenticationScope.FULL_NAME, AppleAuthenticationScope.EMAIL],
  })
  return identityToken
}
