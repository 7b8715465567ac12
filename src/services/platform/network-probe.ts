import { mayBeOnline } from '@/services/platform/online'
import { supabaseAnonKey, supabaseUrl } from '@/services/platform/supabase'
import { isWebPage } from '@/services/platform/web-page'

const PATIENCE_MS = 3000

/** Asks the backend itself, where the network state only tells that it might answer. Never throws. */
export async function isNetworkAvailable(): Promise<boolean> {
  // Without a network, a cashier need not wait three seconds to hear so.
  if (!(await mayBeOnline())) return false
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(), PATIENCE_MS)
  try {
    const response = await fetch(`${supabaseUrl}/auth/v1/settings`, {
      headers: { apikey: supabaseAnonKey },
      signal: abort.signal,
    })
    return response.ok && !isWebPage(response)
  } catch {
    return false
  } finally {
    clearTimeout(timer)
  }
}

export async function getNetworkStatus(): Promise<{ isConnected: boolean; isInternetReachable: boolean }> {
  const isAvailable = await isNetworkAvailable()
  return { isConnected: isAvailable, isInternetReachable: isAvailable }
}
