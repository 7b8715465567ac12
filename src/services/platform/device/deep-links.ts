import * as Linking from 'expo-linking'

/** An address that opens this app at the path. In a browser, an address of this site. */
export const createAppLink = (path: string): string => Linking.createURL(path)

/** Reports the address that started the app, maybe twice, and every later one. Returns the function that stops it. */
export function onDeepLink(listener: (address: string) => void): () => void {
  const subscription = Linking.addEventListener('url', ({ url }) => listener(url))
  Linking.getInitialURL().then(
    (url) => url && listener(url),
    (error) => console.warn('[Auth] Failed reading initial deep link:', error),
  )
  return () => subscription.remove()
}
