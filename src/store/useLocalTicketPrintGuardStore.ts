import { create } from 'zustand'

const LOCAL_FOR_MS = 120_000

interface LocalTicketPrintGuard {
  /** When each ticket was last saved here, in epoch ms. */
  localTicketMap: Record<string, number>
  addLocalTicketId: (ticketId: string) => void
  isLocalTicketId: (ticketId: string) => boolean
  /** Forgets the ticket for all who ask. */
  consumeLocalTicketId: (ticketId: string) => void
  prune: () => void
}

/** The tickets that this register has just saved: they are not announced as arrivals. */
export const useLocalTicketPrintGuardStore = create<LocalTicketPrintGuard>()((set, get) => {
  const isRecent = (savedAt?: number) => savedAt !== undefined && Date.now() - savedAt <= LOCAL_FOR_MS
  const keepOnly = (isWanted: (entry: [string, number]) => boolean) =>
    set({ localTicketMap: Object.fromEntries(Object.entries(get().localTicketMap).filter(isWanted)) })
  return {
    localTicketMap: {},
    addLocalTicketId: (ticketId) =>
      set({ localTicketMap: { ...get().localTicketMap, [ticketId]: Date.now() } }),
    isLocalTicketId: (ticketId) => isRecent(get().localTicketMap[ticketId]),
    consumeLocalTicketId: (ticketId) => keepOnly(([id]) => id !== ticketId),
    prune: () => keepOnly(([, savedAt]) => isRecent(savedAt)),
  }
})
