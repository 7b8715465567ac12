import { openAuthSessionAsync } from 'expo-web-browser'

/** Shows the page until it leads to the return address. Gives the address in full; null when it was closed before. */
export async function openAuthSession(page: string, returnAddress: string): Promise<string | null> {
  const result = await openAuthSessionAsync(page, returnAddress)
  return result.type === 'success' ? result.url : null
}
