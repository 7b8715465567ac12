import { getCurrentUserId } from '@/services/platform/database/records'

/** The id of the signed-in account, also offline. Without one, the refusal is thrown. */
export async function requireOwner(refusal = 'Authentication required'): Promise<string> {
  const userId = await getCurrentUserId()
  if (!userId) throw new Error(refusal)
  return userId
}
