import { randomUUID } from 'node:crypto'

import { QueryClientProvider, type QueryKey } from '@tanstack/react-query'
import { act, renderHook, waitFor } from '@testing-library/react-native'
import type { ReactNode } from 'react'

import { showDeviceTickets } from '@/hooks/queries/tickets/device-lists'
import {
  useCreateTicketMutation,
  useMergeTickets,
  useSplitTicket,
  useTicketCacheInvalidation,
} from '@/hooks/queries/useTicketCacheWrites'
import {
  useSearchTickets,
  useTicket,
  useTicketsByStatus,
  useTicketsOnDevice,
  useTicketStats,
} from '@/hooks/queries/useTickets'
import {
  useBulkUpdateTicketStatus,
  useUpdateTicketItemStatus,
  useUpdateTicketStatus,
} from '@/hooks/queries/useTicketWrites'
import { invalidateRealtimeTicketQueries } from '@/services/app/feeds/tickets'
import { broadcastTicketCreated } from '@/services/domain/kds-push-service'
import { ticketService } from '@/services/domain/ticket-service'
import { NetworkProvider } from '@/services/platform/network-handler'
import { queryClient } from '@/services/platform/query-client'
import { queryKeys } from '@/services/platform/query-keys'
import { supabase } from '@/services/platform/supabase'
import { useAuthStore } from '@/store/useAuthStore'
import { anonymous } from '@test/backend'
import { alerts } from '@test/notices'
import { failNext, goOffline, goOnline } from '@test/owner-session'
import { changeElsewhere, loseNextAnswer, readBackendTicket, setUpTicketShop } from '@test/ticket-shop'

const { shop, aLine, anInput, openTicket } = setUpTicketShop()
const otherRegister = anonymous()

beforeAll(async () => {
  const { session } = (await supabase.auth.getSession()).data
  useAuthStore.setState({ user: session!.user })
  await otherRegister.auth.setSession(session!)
})
afterEach(() => queryClient.clear())

async function saveElsewhere(input = anInput()) {
  const p_items = ticketService.buildTicketItemPayloads(input.id, input.items, input.locationId)
  const p_ticket = ticketService.buildTicketPayload(input)
  await otherRegister.rpc('save_ticket_with_items', { p_ticket, p_items }).throwOnError()
  return input
}

const wrapper = ({ children }: { children: ReactNode }) => (
  <QueryClientProvider client={queryClient}>
    <NetworkProvider>{children}</NetworkProvider>
  </QueryClientProvider>
)

/** The open tickets beside another hook, once they are loaded, and again when their feed became live. */
async function holdOpenTickets<Other>(useOther: () => Other = () => undefined as Other) {
  const { result, unmount } = renderHook(
    () => ({ list: { ...useTicketsByStatus('active') }, other: useOther() }),
    {
      wrapper,
    },
  )
  const entry = queryClient
    .getQueryCache()
    .find({ queryKey: ['tickets', 'list', { status: 'active' }], exact: false })!
  await waitFor(() => expect(entry.state.dataUpdateCount).toBeGreaterThan(1))
  await waitFor(() => expect(queryClient.isFetching()).toBe(0))
  const list = () => result.current.list.data
  return {
    list,
    names: () => list()?.map((ticket) => ticket.ticket_name),
    other: () => result.current.other,
    unmount,
  }
}

/** Requests of this kind reach the backend, but their answers wait; or they are refused, as late. */
function holdAnswers(path: string, isRefused = false) {
  const send = globalThis.fetch
  const delayed = { count: 0, release: () => {} }
  const released = new Promise<void>((resolve) => (delayed.release = resolve))
  jest.spyOn(globalThis, 'fetch').mockImplementation(async (url, init) => {
    const isAsked = String(url).includes(path)
    const refusal = isAsked && isRefused && { code: 'P0001', message: 'Not now' }
    const answer = refusal ? Response.json(refusal, { status: 400 }) : await send(url, init)
    if (isAsked) await (delayed.count++, released)
    return answer
  })
  return delayed
}

const ATTEMPTS = 3
const failTimes = (length: number, method: string, table: string) =>
  Promise.all(Array.from({ length }, () => failNext(shop.userId, method, table)))

const failureOf = (work: () => Promise<unknown>) => act(() => work().catch((error: unknown) => error))

describe('live lists', () => {
  test('a ticket saved on another register appears untouched, follows its changes and goes when paid', async () => {
    const { list, other: stats } = await holdOpenTickets(() => useTicketStats().data)
    const input = await saveElsewhere(anInput({ items: [aLine({ note: 'No ice' })] }))
    const line = { item_name: 'Soda (Regular)', quantity: 2, total_price: 2000, note: 'No ice' }
    await waitFor(() => expect(list()).toMatchObject([{ id: input.id, total_amount: 2000, items: [line] }]))
    await waitFor(() => expect(stats()).toMatchObject({ active: 1, total: 1 }))

    await otherRegister
      .from('saved_order_items')
      .update({ status: 'completed' })
      .eq('saved_order_id', input.id)
    await waitFor(() => expect(list()).toMatchObject([{ items: [{ status: 'completed' }] }]))
    await saveElsewhere({ ...input, status: 'completed' })
    await waitFor(() => expect(list()).toEqual([]))
  })

  test('200 open tickets load in one request', async () => {
    for (let count = 0; count < 200; count++) await saveElsewhere()
    const requests = jest.spyOn(globalThis, 'fetch')
    const { list } = await holdOpenTickets()
    expect(list()!.filter(({ items }) => items.length === 1)).toHaveLength(200)
    const [entry] = queryClient.getQueryCache().getAll()
    expect(requests).toHaveBeenCalledTimes(entry!.state.dataUpdateCount)
  })

  test('a burst is one reload however many hold the list, also after this register has announced a ticket', async () => {
    const first = await holdOpenTickets()
    await holdOpenTickets(() => useTicketsByStatus('active'))
    first.unmount()
    await broadcastTicketCreated({ ticketId: 'own', locationId: shop.locationId, createdAt: '' })
    const channel = otherRegister.channel(`kds-tickets-${shop.locationId}`)
    const reads = holdAnswers('tickets_with_team_info')
    reads.release()
    await Promise.all(Array.from({ length: 10 }, () => channel.httpSend('ticket_created', {})))
    await waitFor(() => expect(reads.count).toBeGreaterThan(0))
    await waitFor(() => expect(queryClient.isFetching()).toBe(0))
    expect(reads.count).toBe(1)
  })

  test('a list that is out of sight is not read again before it is back', async () => {
    const { result, rerender } = renderHook(
      ({ isShown }: { isShown: boolean }) => useTicketsByStatus('completed', null, isShown).data,
      { wrapper, initialProps: { isShown: true } },
    )
    await waitFor(() => expect(result.current).toEqual([]))
    rerender({ isShown: false })
    const reads = holdAnswers('tickets_with_team_info')
    reads.release()
    const { id } = await saveElsewhere(anInput({ status: 'completed' }))
    await invalidateRealtimeTicketQueries(shop.locationId)
    expect(reads.count).toBe(0)
    rerender({ isShown: true })
    await waitFor(() => expect(result.current).toMatchObject([{ id }]))
  })

  test('a change during a slow first load is not lost', async () => {
    const reads = holdAnswers('tickets_with_team_info')
    const { result } = renderHook(() => useTicketStats().data, { wrapper })
    await waitFor(() => expect(reads.count).toBe(4))
    await saveElsewhere()
    const refreshed = invalidateRealtimeTicketQueries(shop.locationId)
    reads.release()
    await act(() => refreshed)
    await waitFor(() => expect(result.current?.active).toBe(1))
  })

  test('offline the list keeps what was open before and takes what is saved; back online it is live again', async () => {
    await saveElsewhere(anInput({ ticketName: 'Before' }))
    const { names } = await holdOpenTickets()
    act(goOffline)
    await waitFor(() => expect(names()).toEqual(['Before']))
    expect(queryClient.getQueriesData({ queryKey: ['tickets', 'list'] })).toHaveLength(1)

    const input = anInput({ ticketName: 'During' })
    await ticketService.saveTicketLocalFirst(input)
    await act(showDeviceTickets)
    await waitFor(() => expect(names()).toEqual(['During', 'Before']))

    await act(goOnline)
    await waitFor(() => expect(names()).toHaveLength(2))
    await saveElsewhere(anInput({ ticketName: 'After' }))
    await waitFor(() => expect(names()).toEqual(['After', 'During', 'Before']))
  })

  test('over a slow line, a ticket saved here is listed before the backend answers', async () => {
    const { names, other: show } = await holdOpenTickets(useCreateTicketMutation)
    const reads = holdAnswers('tickets_with_team_info')
    const { id: ticketId, ...input } = anInput({ ticketName: 'New' })
    await ticketService.saveTicketLocalFirst({ id: ticketId, ...input })
    const stored = { ticketId, ...input }
    expect(await act(() => show().mutateAsync(stored))).toBe(stored)
    expect(names()).toEqual(['New'])
    reads.release()
    await waitFor(() => expect(queryClient.isFetching()).toBe(0))
  })

  test('what is out of date are the lists, and the counts of this location', async () => {
    const { result } = renderHook(useTicketCacheInvalidation, { wrapper })
    const { lists, byStatus, stats, detail } = queryKeys.tickets
    const here = shop.locationId
    const keys = {
      active: [...byStatus('active', here), null, null],
      completed: byStatus('completed', here),
      scheduled: byStatus('scheduled', here),
      elsewhere: byStatus('active', 'elsewhere'),
      search: [...lists(), { search: 'terr' }],
      counts: [...stats(here), 'owner'],
      'counts elsewhere': stats('elsewhere'),
      detail: detail('a'),
    }
    const outdatedBy = (invalidate: () => void) => {
      for (const key of Object.values(keys)) queryClient.setQueryData(key, [])
      invalidate()
      const isOutdated = ([, key]: [string, QueryKey]) => queryClient.getQueryState(key)!.isInvalidated
      return Object.entries(keys)
        .filter(isOutdated)
        .map(([name]) => name)
        .join()
    }
    const { invalidateTicketQueries, invalidateTicketsByLocation } = result.current
    expect(outdatedBy(() => invalidateTicketsByLocation(here))).toBe('active,completed')
    expect(outdatedBy(invalidateTicketQueries)).toBe('active,completed,scheduled,elsewhere,search,counts')
  })

  test('the lists of other periods stay while the device stands in for the backend', async () => {
    const { list, unmount } = await holdOpenTickets()
    unmount()
    const { result, rerender } = renderHook(
      ({ isWanted }: { isWanted: boolean }) => useTicketsOnDevice('completed', null, isWanted).data,
      { wrapper, initialProps: { isWanted: true } },
    )
    await waitFor(() => expect(result.current).toEqual([]))
    rerender({ isWanted: false })
    const lists = queryClient.getQueriesData({ queryKey: ['tickets', 'list', { status: 'active' }] })
    expect(lists).toEqual([[expect.anything(), list()]])
  })

  test('a search finds by name, and a blank one nothing', async () => {
    await openTicket({ ticketName: 'Terrace' })
    const { result } = renderHook(() => [useSearchTickets('terr').data, useSearchTickets('  ').data], {
      wrapper,
    })
    await waitFor(() => expect(result.current).toMatchObject([[{ ticket_name: 'Terrace' }], []]))
  })
})

describe('changes', () => {
  test('a void shows at once, and is taken back when it is refused', async () => {
    const { id } = await openTicket()
    const { list, other } = await holdOpenTickets(() => ({
      write: useUpdateTicketStatus(),
      detail: useTicket(id).data,
    }))
    const voiding = { ticketId: id, status: 'void', voidReasonCode: 'mistake' } as const
    const writes = holdAnswers('rpc/close_ticket', true)
    act(() => other().write.mutate(voiding))
    await waitFor(() => expect(list()).toEqual([]))
    expect(other().detail).toMatchObject({ status: 'void', void_reason_code: 'mistake' })

    writes.release()
    await waitFor(() => expect(list()).toHaveLength(1))
    expect(other().detail?.status).toBe('active')
    expect(alerts()).toEqual([
      { title: 'Error', message: 'Failed to update ticket status. Please try again.' },
    ])

    jest.restoreAllMocks()
    await act(() => other().write.mutateAsync(voiding))
    expect(await readBackendTicket(id)).toMatchObject({ status: 'voided', void_reason_code: 'mistake' })
  })

  test('a bulk change counts its failures, and the lists end as the backend has them', async () => {
    const [open, paid] = [await openTicket(), await openTicket()]
    await changeElsewhere(paid.id, { status: 'completed' })
    const { list, other: bulk } = await holdOpenTickets(useBulkUpdateTicketStatus)
    const error = await failureOf(() =>
      bulk().mutateAsync({ ticketIds: [open.id, paid.id], status: 'scheduled' }),
    )
    expect(error).toEqual(new Error('Failed to update 1 tickets'))
    expect(alerts()).toEqual([
      { title: 'Error', message: 'Some tickets failed to update. Please try again.' },
    ])
    await waitFor(() => expect(list()).toEqual([]))
  })

  test('a line shows as served at once, and no longer when that failed', async () => {
    const itemId = randomUUID()
    await openTicket({ items: [aLine({ id: itemId })] })
    const { list, other: serve } = await holdOpenTickets(useUpdateTicketItemStatus)
    await failTimes(ATTEMPTS, 'PATCH', 'saved_order_items')
    const writes = holdAnswers('saved_order_items')
    act(() => serve().mutate({ itemId, status: 'completed' }))
    await waitFor(() => expect(list()).toMatchObject([{ items: [{ status: 'completed' }] }]))
    writes.release()
    await waitFor(() => expect(list()).toMatchObject([{ items: [{ status: 'pending' }] }]))
    expect(alerts()).toEqual([])
  })

  test('a merge shows with its names before the lists are read again; a refused one says why', async () => {
    const [target, source] = [await openTicket(), await openTicket({ items: [aLine({ note: 'Warm' })] })]
    const { list, other: merge } = await holdOpenTickets(useMergeTickets)
    const reads = holdAnswers('tickets_with_team_info')
    await act(() => merge().mutateAsync({ targetId: target.id, sourceId: source.id }))
    const soda = { item_name: 'Soda (Regular)' }
    const items = [
      { ...soda, note: null },
      { ...soda, note: 'Warm' },
    ]
    await waitFor(() => expect(list()).toMatchObject([{ id: target.id, total_amount: 4000, items }]))
    reads.release()

    await failureOf(() => merge().mutateAsync({ targetId: source.id, sourceId: target.id }))
    expect(alerts()).toEqual([{ title: 'Merge Failed', message: 'Only active tickets can be merged' }])
  })

  test('a split whose answer was lost is made once, and the next one is another', async () => {
    const id = randomUUID()
    const ticket = await openTicket({
      totalAmount: 5000,
      items: [aLine({ id, quantity: 5, totalPrice: 5000 })],
    })
    const { list, other: split } = await holdOpenTickets(useSplitTicket)
    const splitOne = () => split().mutateAsync({ ticketId: ticket.id, moves: [{ id, quantity: 1 }] })
    const totals = () => list()?.map(({ total_amount }) => total_amount)

    loseNextAnswer()
    await act(splitOne)
    expect(alerts()).toEqual([])
    expect((await readBackendTicket(ticket.id)).total_amount).toBe(4000)

    jest.restoreAllMocks()
    const reads = holdAnswers('tickets_with_team_info')
    await act(splitOne)
    await waitFor(() => expect(totals()).toEqual([1000, 1000, 3000]))
    expect(list()![0]!.items).toMatchObject([{ item_name: 'Soda (Regular)', quantity: 1, origin_id: id }])
    reads.release()
  })
})
