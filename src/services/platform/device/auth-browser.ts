import { openAuthSessionAsync } from 'expo-web-browser'

/**
 * Shows the page until it leads to the return address. Returns that address in full, or null when the user closed it.
 */
export async function openAuthSession(page: string, returnAddress: string): Promise<string | null> {
  const result = await openAuthSessionAsync(page, returnAddress)
  return result.type === 'success' ? result.url : null
}
