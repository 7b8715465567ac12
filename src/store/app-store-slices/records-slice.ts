/*
 * Holds the preferences, a short list of recent items and a queue of offline entries. Each action
 * puts a new object or array in place of the old one, so a subscriber that compares references
 * notices the change.
 */
import type { StateCreator } from 'zustand'

const RECENT_ITEMS = 10

export interface Preferences {
  itemsPerPage: number
  defaultView: string
  autoSave: boolean
  soundEnabled: boolean
  language: string
}

export interface RecentItem {
  [field: string]: unknown
  id: string
}

export interface OfflineQueueEntry {
  [field: string]: unknown
  id: string
  /** Epoch milliseconds. */
  timestamp: number
}

export interface RecordsSlice {
  preferences: Preferences
  /** The latest first. */
  recentItems: RecentItem[]
  offlineQueue: OfflineQueueEntry[]

  updatePreferences(changes: Partial<Preferences>): void
  addRecentItem(item: RecentItem): void
  clearRecentItems(): void
  addToOfflineQueue(fields: Record<string, unknown>): void
  removeFromOfflineQueue(id: string): void
  clearOfflineQueue(): void
}

export const createRecordsSlice: StateCreator<RecordsSlice> = (set) => ({
  preferences: {
    itemsPerPage: 20,
    defaultView: 'grid',
    autoSave: true,
    soundEnabled: true,
    language: 'en',
  },
  recentItems: [],
  offlineQueue: [],

  // The merge is one level deep, and a preference left out of `changes` keeps its value.
  updatePreferences: (changes) => set(({ preferences }) => ({ preferences: { ...preferences, ...changes } })),
  // An item already listed is taken out before it goes to the front, so a repeat moves up. With
  // ten listed, a new item pushes out the last one, while a repeat pushes out none.
  addRecentItem: (item) =>
    set(({ recentItems }) => ({
      recentItems: [item, ...recentItems.filter(({ id }) => id !== item.id)].slice(0, RECENT_ITEMS),
    })),
  clearRecentItems: () => set({ recentItems: [] }),
  // `id` and `timestamp` follow the spread, so fields of those names from the caller are
  // overwritten.
  addToOfflineQueue: (fields) => {
    const timestamp = Date.now()
    const entry = { ...fields, id: String(timestamp), timestamp }
    set(({ offlineQueue }) => ({ offlineQueue: [...offlineQueue, entry] }))
  },
  removeFromOfflineQueue: (id) =>
    set(({ offlineQueue }) => ({ offlineQueue: offlineQueue.filter((entry) => entry.id !== id) })),
  clearOfflineQueue: () => set({ offlineQueue: [] }),
})
