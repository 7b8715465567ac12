import { create } from 'zustand'

import { withoutNoise } from '@/utils/numbers'

const LOCAL_FOR_MS = 120_000

/** By the line's id: how much of it was added here. */
export type AddedUnits = Readonly<Record<string, number>>

/** What this register prints itself, or was told not to: as it comes back from the backend, it is no arrival. */
export const addedUnits = (
  lines: readonly { id: string; quantity: number }[],
  loaded: readonly { id?: string; quantity: number }[] = [],
): AddedUnits =>
  Object.fromEntries(
    lines.map(({ id, quantity }) => {
      const before = loaded.find((line) => line.id === id)?.quantity ?? 0
      return [id, Math.max(0, quantity - before)]
    }),
  )

interface ArrivedLine {
  id: string
  /** Of the line that this is a part of. */
  origin_id?: string | null
  quantity: number
}

interface LocalTicketPrintGuard {
  /** When each ticket was last saved here, in epoch ms. */
  localTicketMap: Record<string, number>
  /** What was added to it here: the rest is from other registers. */
  localUnits: Record<string, AddedUnits>
  /** Nothing is added by a split. */
  addLocalTicketId: (ticketId: string, added?: AddedUnits) => void
  isLocalTicketId: (ticketId: string) => boolean
  /** For every reader. */
  consumeLocalTicketId: (ticketId: string) => void
  /** Takes off what was added here, once, whichever ticket it has been moved to. */
  takeOwnUnits: <Line extends ArrivedLine>(lines: Line[]) => Line[]
  prune: () => void
}

const isRecent = (savedAt?: number) => savedAt !== undefined && Date.now() - savedAt <= LOCAL_FOR_MS

/** The tickets that this register has just saved: they are neither announced nor printed as arrivals. */
export const useLocalTicketPrintGuardStore = create<LocalTicketPrintGuard>()((set, get) => {
  function keepOnly(isKept: (entry: [string, number]) => boolean) {
    const localTicketMap = Object.fromEntries(Object.entries(get().localTicketMap).filter(isKept))
    const units = Object.entries(get().localUnits).filter(([id]) => id in localTicketMap)
    set({ localTicketMap, localUnits: Object.fromEntries(units) })
  }
  return {
    localTicketMap: {},
    localUnits: {},
    addLocalTicketId(ticketId, added = {}) {
      const { localTicketMap, localUnits } = get()
      const left = (isRecent(localTicketMap[ticketId]) && localUnits[ticketId]) || {}
      const sums = Object.entries(added).map(([id, count]) => [id, (left[id] ?? 0) + count])
      const units = { ...left, ...Object.fromEntries(sums) }
      set({
        localTicketMap: { ...localTicketMap, [ticketId]: Date.now() },
        localUnits: { ...localUnits, [ticketId]: units },
      })
    },
    takeOwnUnits(lines) {
      const { isLocalTicketId, localUnits } = get()
      const recent = Object.entries(localUnits).flatMap(([ticketId, units]) =>
        isLocalTicketId(ticketId) ? [{ ticketId, left: { ...units } }] : [],
      )
      const others = lines.flatMap((line) => {
        let { quantity } = line
        for (const id of [line.id, line.origin_id ?? line.id])
          for (const { left } of recent) {
            const taken = Math.min(quantity, left[id] ?? 0)
            if (taken > 0) left[id] = left[id]! - taken
            quantity = withoutNoise(quantity - taken)
          }
        return quantity > 0 ? [{ ...line, quantity }] : []
      })
      const changed = recent.map(({ ticketId, left }) => [ticketId, left])
      set({ localUnits: { ...localUnits, ...Object.fromEntries(changed) } })
      return others
    },
    isLocalTicketId: (ticketId) => isRecent(get().localTicketMap[ticketId]),
    consumeLocalTicketId: (ticketId) => keepOnly(([id]) => id !== ticketId),
    prune: () => keepOnly(([, savedAt]) => isRecent(savedAt)),
  }
})
