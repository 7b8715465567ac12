import { getCurrentLocationId } from '@/services/domain/location-fallback-service'
import { supabase } from '@/services/platform/supabase'
import { useLocationStore } from '@/store/useLocationStore'

const locationsOf = (userId: string) => supabase.from('pos_locations').select('id').eq('user_id', userId)

/**
 * Where the owner's new records belong: at the current location if it is one of theirs, else at an active
 * one, the default first. Null when the backend names none. Throws when it does not answer: one failed read would move
 * the records to another shop.
 */
export async function resolveValidLocationIdForUser(userId: string): Promise<string | null> {
  const currentId = getCurrentLocationId()
  // The store has them from the backend. Over a slow line, whoever saves would wait for one more answer.
  if (useLocationStore.getState().locations.some(({ id }) => id === currentId)) return currentId
  if (currentId) {
    const { data } = await locationsOf(userId).eq('id', currentId).maybeSingle().throwOnError()
    if (data) return data.id
  }
  const { data } = await locationsOf(userId)
    .eq('is_active', true)
    .order('is_default', { ascending: false })
    .limit(1)
    .maybeSingle()
    .throwOnError()
  return data?.id ?? null
}
