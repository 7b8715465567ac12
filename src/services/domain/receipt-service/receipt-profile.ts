import { getProfile } from '@/services/domain/profile-service'
import { getCurrentUserId } from '@/services/platform/database/records'
import { appEvents } from '@/services/platform/events'
import type { BusinessProfile } from '@/types/profile'

type ReceiptProfile = Partial<BusinessProfile>

const defaultProfile: ReceiptProfile = {
  business_name: 'Your Business',
  username: 'Business Owner',
  mobile_number: '',
  address_line_1: '',
  address_line_2: '',
  city: '',
  postal_code: '',
}

const freshMs = 300_000

let cached: { userId: string | null; profile: ReceiptProfile; storedAt: number } | undefined

appEvents.on('profile_updated', () => {
  cached = undefined
})

/** The business as receipts name it: read again after five minutes, at once after a change or for another account. */
export async function getCachedBusinessProfile(): Promise<ReceiptProfile> {
  const userId = await getCurrentUserId()
  if (cached?.userId === userId && Date.now() - cached.storedAt < freshMs) return cached.profile
  const profile = userId ? await getProfile(userId) : null
  if (!profile) console.warn('Could not fetch business profile for receipt')
  cached = { userId, profile: profile ?? defaultProfile, storedAt: Date.now() }
  return cached.profile
}
