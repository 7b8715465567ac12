import { mayBeOnline } from '@/services/platform/online'
import { supabaseAnonKey, supabaseUrl } from '@/services/platform/supabase'
import { isWebPage } from '@/services/platform/web-page'

const PATIENCE_MS = 3000

/** Whether the backend answers now; the state of the network only tells that it might. Never throws. */
export async function isNetworkAvailable(): Promise<boolean> {
  // A cashier may be waiting: a network that is known to be away needs no three seconds to prove it.
  if (!(await mayBeOnline())) return false
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(), PATIENCE_MS)
  try {
    // The address at which the network state, too, looks for the backend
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
