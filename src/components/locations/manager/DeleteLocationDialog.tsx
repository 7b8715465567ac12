import { ConfirmationDialog } from '@/components/ui/ConfirmationDialog'
import { useDeleteLocation, useMoveOpenTickets, useOpenTicketNames } from '@/hooks/queries/useLocationWrites'
import { useAuth } from '@/hooks/useAuth'
import { useCurrentLocation, useCurrentPlaceName, useLocations } from '@/store/useLocationStore'
import type { Location } from '@/types/location'
import { counted } from '@/utils/counted'
import { placeNameOf } from '@/utils/location-names'

const MOST_NAMED = 5

function listNames(names: string[]): string {
  const others = names.length - MOST_NAMED
  return `${names.slice(0, MOST_NAMED).join(', ')}${others > 0 ? ` and ${others} more` : ''}`
}

/** Stays open when the deletion fails. Open tickets leave the location first: nobody would see them any more. */
export function DeleteLocationDialog({ location, onClose }: { location: Location; onClose: () => void }) {
  const userId = useAuth().user?.id
  const here = useCurrentLocation()?.id
  const placeHere = useCurrentPlaceName()
  const locations = useLocations()
  const name = location.nickname || placeNameOf(location, locations)
  const { data: tickets = [], isLoading: isAsking, refetch } = useOpenTicketNames(location.id)
  const { mutate, isPending: deleting } = useDeleteLocation()
  const move = useMoveOpenTickets()

  function handleDeleteLocation() {
    // Somebody may have opened a ticket there meanwhile: the question then names it.
    if (userId && !deleting && !isAsking)
      mutate({ id: location.id, userId }, { onSuccess: onClose, onError: () => void refetch() })
  }

  if (tickets.length > 0 && here)
    return (
      <ConfirmationDialog
        visible
        title="Open tickets"
        description={`"${name}" has ${counted(tickets.length, 'open ticket')}: ${listNames(tickets)}. Close them there before you delete it, or move them to "${placeHere}".`}
        confirmText={move.isPending ? 'Moving...' : 'Move tickets'}
        onConfirm={() => !move.isPending && move.mutate({ from: location.id, to: here })}
        onCancel={onClose}
      />
    )

  return (
    <ConfirmationDialog
      visible
      title="Delete Location"
      description={`Are you sure you want to delete "${name}"? This action cannot be undone and will remove all associated data.`}
      confirmText={deleting ? 'Deleting...' : isAsking ? 'Checking...' : 'Delete'}
      confirmButtonStyle="destructive"
      onConfirm={handleDeleteLocation}
      onCancel={onClose}
    />
  )
}
