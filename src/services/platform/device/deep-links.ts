import * as Linking from 'expo-linking'

/** An address that opens this app at the path; in a browser, this site. */
export const createAppLink = (path: string): string => Linking.createURL(path)

/**
 * Tells the address that launched the app and every later one. The launch address may come twice. Gives the
 * function that stops listening.
 */
export function onDeepLink(listener: (address: string) => void): () => void {
  const subscription = Linking.addEventListener('url', ({ url }) => listener(url))
  Linking.getInitialURL().then(
    (url) => url && listener(url),
    (error) => console.warn('[Auth] Failed reading initial deep link:', error),
  )
  return () => subscription.remove()
}
