import { createContext, use } from 'react'

import type { ProfileChanges } from '@/services/domain/profile-service'
import type { BusinessProfile } from '@/types/profile'

interface ProfileContextValue {
  profile: BusinessProfile | null
  /** Also true while nobody is signed in. */
  loading: boolean
  refreshProfile: () => Promise<void>
  /** False when the changes were not saved. */
  updateUserProfile: (changes: ProfileChanges) => Promise<boolean>
}

export const ProfileContext = createContext<ProfileContextValue | null>(null)

export function useProfile(): ProfileContextValue {
  const context = use(ProfileContext)
  if (!context) throw new Error('useProfile must be used within a ProfileProvider')
  return context
}
