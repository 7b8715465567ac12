import { GoogleSignin } from '@react-native-google-signin/google-signin'

import { settings } from '@/constants/settings'

GoogleSignin.configure({
  webClientId: settings.googleWebClientId,
  iosClientId: settings.googleIosClientId,
})

/** Asks the user for a Google account. Null when none was chosen. */
export async function requestGoogleIdentityToken(): Promise<string | null> {
  await GoogleSignin.hasPlayServices()
  const { data } = await GoogleSignin.signIn()
  return data?.idToken ?? null
}
