import type { StateCreator } from 'zustand'

export interface AppNotification {
  [field: string]: unknown
  id: string
  /** Epoch milliseconds. */
  timestamp: number
  read: boolean
}

export interface InterfaceSlice {
  ui: {
    isLoading: boolean
    activeTab: string
    sidebarCollapsed: boolean
    theme: string
    /** The newest first. */
    notifications: AppNotification[]
  }

  setLoading(isLoading: boolean): void
  setActiveTab(activeTab: string): void
  toggleSidebar(): void
  setTheme(theme: string): void
  addNotification(fields: Record<string, unknown>): void
  markNotificationRead(id: string): void
  clearNotifications(): void
  getUnreadNotificationCount(): number
}

export const createInterfaceSlice: StateCreator<InterfaceSlice> = (set, get) => {
  const update = (change: (ui: InterfaceSlice['ui']) => Partial<InterfaceSlice['ui']>) =>
    set(({ ui }) => ({ ui: { ...ui, ...change(ui) } }))

  return {
    ui: { isLoading: false, activeTab: 'items', sidebarCollapsed: false, theme: 'light', notifications: [] },

    setLoading: (isLoading) => update(() => ({ isLoading })),
    setActiveTab: (activeTab) => update(() => ({ activeTab })),
    toggleSidebar: () => update(({ sidebarCollapsed }) => ({ sidebarCollapsed: !sidebarCollapsed })),
    setTheme: (theme) => update(() => ({ theme })),
    addNotification: (fields) => {
      const timestamp = Date.now()
      const notification = { ...fields, id: String(timestamp), timestamp, read: false }
      update(({ notifications }) => ({ notifications: [notification, ...notifications] }))
    },
    markNotificationRead: (id) =>
      update(({ notifications }) => ({
        notifications: notifications.map((one) => (one.id === id ? { ...one, read: true } : one)),
      })),
    clearNotifications: () => update(() => ({ notifications: [] })),
    getUnreadNotificationCount: () => get().ui.notifications.filter(({ read }) => !read).length,
  }
}
