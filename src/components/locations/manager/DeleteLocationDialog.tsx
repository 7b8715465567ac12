import { nicknameOf } from '@/components/locations/location-texts'
import { ConfirmationDialog } from '@/components/ui/ConfirmationDialog'
import { useDeleteLocation } from '@/hooks/queries/useLocationWrites'
import { useAuth } from '@/hooks/useAuth'
import type { Location } from '@/types/location'

/** Stays open when the deletion fails. */
export function DeleteLocationDialog({ location, onClose }: { location: Location; onClose: () => void }) {
  const userId = useAuth().user?.id
  const { mutate, isPending: deleting } = useDeleteLocation()

  function handleDeleteLocation() {
    if (userId && !deleting) mutate({ id: location.id, userId }, { onSuccess: onClose })
  }

  return (
    <ConfirmationDialog
      visible
      title="Delete Location"
      description={`Are you sure you want to delete "${nicknameOf(location)}"? This action cannot be undone and will remove all associated data.`}
      confirmText={deleting ? 'Deleting...' : 'Delete'}
      confirmButtonStyle="destructive"
      onConfirm={handleDeleteLocation}
      onCancel={onClose}
    />
  )
}
