export async function requestGoogleIdentityToken(): Promise<string | null> {
  throw new Error('Signing in with Google works in the Android app only')
}
