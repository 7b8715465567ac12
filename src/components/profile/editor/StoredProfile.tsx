import { useQuery } from '@tanstack/react-query'
import { useId, type ReactNode } from 'react'

import { LoadFailed, Waiting } from '@/components/ui/list/QueryView'
import { type EditableProfile, fetchProfileData } from '@/services/domain/profile-service/editing'
import { showAlert } from '@/services/platform/device/alert'
import { reasonOf } from '@/utils/errors'

async function load(): Promise<EditableProfile> {
  try {
    return await fetchProfileData()
  } catch (error) {
    console.error('[ProfileEditor] Error loading profile:', error)
    showAlert('Error', reasonOf(error, 'Failed to load profile data'))
    throw error
  }
}

interface StoredProfileProps {
  /** Frames what is shown in place of the editor until the profile is read. */
  frame?: (standIn: ReactNode) => ReactNode
  children: (stored: EditableProfile) => ReactNode
}

const unframed = (standIn: ReactNode) => standIn

/** Reads the profile once for each opening of an editor. */
export function StoredProfile({ frame = unframed, children }: StoredProfileProps) {
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: ['profile-editor', useId()],
    queryFn: load,
    gcTime: 0,
    retry: false,
    refetchOnReconnect: false,
  })
  if (data) return children(data)
  return frame(
    error && !isFetching ? (
      <LoadFailed error={error} onRetry={refetch} />
    ) : (
      <Waiting text="Loading profile data..." />
    ),
  )
}
