import { create } from 'zustand'
import { createJSONStorage, persist } from 'zustand/middleware'

import { persistedStoreStorage } from '@/services/platform/kv-storage'
import type { PrinterCapability, PrinterProfile, PrinterProfileFunction } from '@/types/printer-profile'

import { defaultProfiles } from './printer-profiles/defaults'
import { moveDepartments } from './printer-profiles/departments'
import { findProfileByFunction, findProfileForDepartment } from './printer-profiles/lookups'
import { migrateProfiles, repairProfiles } from './printer-profiles/stored-profiles'

export { isKitchenProfile, normalizePrinterDepartmentId } from './printer-profiles/departments'

interface PrinterProfilesStore {
  profiles: PrinterProfile[]
  addProfile: (profile: Omit<PrinterProfile, 'createdAt' | 'updatedAt'>) => void
  updateProfile: (id: string, fields: Partial<PrinterProfile>) => void
  deleteProfile: (id: string) => void
  assignPrinter: (id: string, printerId: string | null) => void
  renameProfile: (id: string, name: string) => void
  toggleEnabled: (id: string, enabled: boolean) => void
  setOption: (id: string, key: string, value: unknown) => void
  setCapability: (id: string, key: PrinterCapability, value: boolean) => void
  /** Also takes the departments away from every other kitchen profile. */
  assignDepartments: (id: string, departmentIds: readonly string[]) => void
  getProfileByFunction: (name: PrinterProfileFunction) => PrinterProfile | null
  getProfileForDepartment: (departmentId: string | null | undefined) => PrinterProfile | null
}

/** What waits for the stored profiles; null once they are in. */
let waiting: (() => void)[] | null = []

function afterLoading(step: () => void): void {
  if (waiting) waiting.push(step)
  else step()
}

function finishLoading(error: unknown): void {
  if (error) console.warn('[ThermalPrinter] The stored printer profiles are unreadable:', error)
  const steps = waiting ?? []
  waiting = null
  for (const step of steps) step()
}

/** Until then the store holds the defaults: a service waits for this before it decides by the profiles. */
export const whenPrinterProfilesLoaded = (): Promise<void> => new Promise(afterLoading)

/** Belongs to the device: it outlives sign-outs. */
export const usePrinterProfilesStore = create<PrinterProfilesStore>()(
  persist(
    (set, get) => {
      // Every change saves the whole list: made too early, it would put the defaults over the stored one.
      const changeList = (change: (profiles: PrinterProfile[]) => PrinterProfile[]) =>
        afterLoading(() => set({ profiles: change(get().profiles) }))
      const changeOne = (id: string, fieldsOf: (profile: PrinterProfile) => Partial<PrinterProfile>) =>
        changeList((profiles) =>
          profiles.map((profile) =>
            profile.id === id ? { ...profile, ...fieldsOf(profile), updatedAt: Date.now() } : profile,
          ),
        )

      return {
        profiles: defaultProfiles(Date.now()),
        addProfile(profile) {
          const now = Date.now()
          changeList((profiles) => [...profiles, { ...profile, createdAt: now, updatedAt: now }])
        },
        updateProfile: (id, fields) => changeOne(id, () => fields),
        deleteProfile: (id) => changeList((profiles) => profiles.filter((profile) => profile.id !== id)),
        assignPrinter: (id, assignedPrinterId) => changeOne(id, () => ({ assignedPrinterId })),
        renameProfile: (id, name) => changeOne(id, () => ({ name })),
        toggleEnabled: (id, enabled) => changeOne(id, () => ({ enabled })),
        setOption: (id, key, value) =>
          changeOne(id, ({ options }) => ({ options: { ...options, [key]: value } })),
        setCapability: (id, key, value) =>
          changeOne(id, ({ capabilities }) => ({ capabilities: { ...capabilities, [key]: value } })),
        assignDepartments: (id, departmentIds) =>
          changeList((profiles) => moveDepartments(profiles, id, departmentIds, Date.now())),
        getProfileByFunction: (name) => findProfileByFunction(get().profiles, name),
        getProfileForDepartment: (departmentId) => findProfileForDepartment(get().profiles, departmentId),
      }
    },
    {
      name: 'printer-profiles',
      version: 3,
      storage: createJSONStorage(() => persistedStoreStorage),
      partialize: ({ profiles }) => ({ profiles }),
      migrate: (stored, version) => ({ profiles: migrateProfiles(stored, version, Date.now()) }),
      merge: (stored, current) => ({ ...current, profiles: repairProfiles(stored, Date.now()) }),
      onRehydrateStorage: () => (_state, error) => finishLoading(error),
    },
  ),
)
