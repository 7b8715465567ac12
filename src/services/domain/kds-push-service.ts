import { followBroadcast, sendBroadcast } from '@/services/platform/broadcast'
import { getPushRelayAddress } from '@/services/platform/push-relay'
import { queryClient, queryConfigs } from '@/services/platform/query-client'
import { supabase } from '@/services/platform/supabase'

// How kitchen displays learn of a new ticket: those that are connected by a broadcast, the others by a push.

type LocationId = string | null | undefined

const channelOf = (locationId: LocationId) => `kds-tickets-${locationId || 'all'}`

/** Throws when it could not be sent. */
export const broadcastTicketCreated = (ticket: {
  ticketId: string
  locationId: string | null
  createdAt: string
}) => sendBroadcast(channelOf(ticket.locationId), 'ticket_created', ticket)

/** Returns the function that ends this. */
export const subscribeToTicketCreated = (locationId: LocationId, onCreated: () => void): (() => void) =>
  followBroadcast(channelOf(locationId), 'ticket_created', () => onCreated())

interface KdsTicketPush {
  userId: string
  locationId: string | null
  ticketId: string
  ticketName?: string | null
}

/** Displays rarely change: over a slow line, asking for them at each ticket would hold up the orders. */
const findDisplays = (userId: string) =>
  queryClient.fetchQuery({
    ...queryConfigs.static,
    queryKey: ['kds-push-tokens', userId],
    queryFn: async () => {
      const displays = supabase.from('kds_push_tokens').select('token, location_id').eq('user_id', userId)
      return (await displays.throwOnError()).data
    },
    retry: false,
  })

/** A display without a location gets the tickets of all. */
async function listTokens(userId: string, locationId: LocationId): Promise<string[]> {
  return (await findDisplays(userId))
    .filter(({ token, location_id }) => token && (!locationId || !location_id || location_id === locationId))
    .map(({ token }) => token)
}

/** Never throws, and is not tried again: the ticket is saved whatever becomes of this. */
export async function sendKdsTicketPush({
  userId,
  locationId,
  ticketId,
  ticketName,
}: KdsTicketPush): Promise<void> {
  try {
    const tokens = await listTokens(userId, locationId)
    if (tokens.length === 0) return console.log('[KDS Push] No push tokens found for user/location')

    const messages = tokens.map((to) => ({
      to,
      title: 'New ticket received',
      body: ticketName ? `${ticketName} is ready for prep` : 'A new ticket was created',
      sound: 'default',
      priority: 'high',
      channelId: 'kds-tickets',
      data: { ticketId, locationId: locationId || null },
    }))
    const response = await fetch(getPushRelayAddress(), {
      method: 'POST',
      headers: { 'Content-Type': 'application/json' },
      body: JSON.stringify(messages),
    })
    console.log('[KDS Push] Push result', await response.json())
  } catch (error) {
    console.warn('[KDS Push] Failed to send push', error)
  }
}
