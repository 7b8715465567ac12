import { create } from 'zustand'
import { createJSONStorage, persist } from 'zustand/middleware'

import { persistedStoreStorage } from '@/services/platform/kv-storage'
import { resetAtSignOut } from '@/store/account-stores'
import type { Category, Department, Discount, Unit } from '@/types/catalog'
import type { CatalogCommitResult } from '@/types/catalog-snapshot'

type Dataset = 'items' | 'categories' | 'departments' | 'units' | 'discounts'
type DataFreshness = 'fresh' | 'stale' | 'expired'

const MINUTE = 60_000

/** How old fresh and stale data can be. */
const freshnessWindows: Record<Dataset, { fresh: number; stale: number }> = {
  items: { fresh: 5 * MINUTE, stale: 10 * MINUTE },
  categories: { fresh: 15 * MINUTE, stale: 30 * MINUTE },
  departments: { fresh: 15 * MINUTE, stale: 30 * MINUTE },
  units: { fresh: 30 * MINUTE, stale: 60 * MINUTE },
  discounts: { fresh: 10 * MINUTE, stale: 20 * MINUTE },
}

/** Outlives restarts. */
const bookkeeping = {
  itemsCount: 0,
  categoriesCount: 0,
  departmentsCount: 0,
  unitsCount: 0,
  discountsCount: 0,
  // Epoch milliseconds
  lastItemsSync: null as number | null,
  lastCategoriesSync: null as number | null,
  lastDepartmentsSync: null as number | null,
  lastUnitsSync: null as number | null,
  lastDiscountsSync: null as number | null,
  /** Names the snapshot that was published last. */
  catalogGeneration: null as string | null,
}

const initialState = {
  ...bookkeeping,
  /** The catalog queries wait for it. */
  isInitialDataLoaded: false,
  /** Number and text of the running start-up step. */
  dataLoadingProgress: 0,
  dataLoadingStep: '',
  /** A tree. */
  activeCategories: [] as Category[],
  activeDepartments: [] as Department[],
  systemUnits: [] as Unit[],
  activeDiscounts: [] as Discount[],
}

interface Actions {
  setItemsCount: (count: number) => void
  setCategoriesCount: (count: number) => void
  setDepartmentsCount: (count: number) => void
  setUnitsCount: (count: number) => void
  setDiscountsCount: (count: number) => void
  updateLastSync: (dataset: Dataset) => void
  setInitialDataLoaded: (isLoaded: boolean) => void
  updateLoadingProgress: (progress: number, step: string) => void
  setCachedCategories: (categories: Category[]) => void
  setCachedDepartments: (departments: Department[]) => void
  setCachedUnits: (units: Unit[]) => void
  setCachedDiscounts: (discounts: Discount[]) => void
  /** Takes categories as a tree and discounts as shown. */
  publishCatalogGeneration: (published: CatalogCommitResult) => void
  shouldRefreshData: (dataset: Dataset) => boolean
  getDataFreshness: (dataset: Dataset) => DataFreshness
  clearDataCache: () => void
}

export type POSDataStore = typeof initialState & Actions

const lastSyncFields = {
  items: 'lastItemsSync',
  categories: 'lastCategoriesSync',
  departments: 'lastDepartmentsSync',
  units: 'lastUnitsSync',
  discounts: 'lastDiscountsSync',
} as const satisfies Record<Dataset, keyof typeof bookkeeping>

/** How old this register's catalog is, and the short lists that are read without a query. */
export const usePOSDataStore = create<POSDataStore>()(
  persist(
    (set, get) => ({
      ...initialState,

      setItemsCount: (itemsCount) => set({ itemsCount }),
      setCategoriesCount: (categoriesCount) => set({ categoriesCount }),
      setDepartmentsCount: (departmentsCount) => set({ departmentsCount }),
      setUnitsCount: (unitsCount) => set({ unitsCount }),
      setDiscountsCount: (discountsCount) => set({ discountsCount }),
      updateLastSync: (dataset) => set({ [lastSyncFields[dataset]]: Date.now() }),
      setInitialDataLoaded: (isInitialDataLoaded) => set({ isInitialDataLoaded }),
      updateLoadingProgress: (dataLoadingProgress, dataLoadingStep) =>
        set({ dataLoadingProgress, dataLoadingStep }),
      setCachedCategories: (activeCategories) => set({ activeCategories }),
      setCachedDepartments: (activeDepartments) => set({ activeDepartments }),
      setCachedUnits: (systemUnits) => set({ systemUnits }),
      setCachedDiscounts: (activeDiscounts) => set({ activeDiscounts }),

      publishCatalogGeneration({ generation, snapshot }) {
        const syncedAt = Date.parse(generation.validatedAt) || Date.now()
        set({
          catalogGeneration: generation.generation,
          itemsCount: generation.itemCount,
          categoriesCount: generation.categoryCount,
          departmentsCount: generation.departmentCount,
          unitsCount: generation.unitCount,
          discountsCount: generation.discountCount,
          lastItemsSync: syncedAt,
          lastCategoriesSync: syncedAt,
          lastDepartmentsSync: syncedAt,
          lastUnitsSync: syncedAt,
          lastDiscountsSync: syncedAt,
          activeCategories: snapshot.categories,
          activeDepartments: snapshot.departments,
          systemUnits: snapshot.units.filter((unit) => unit.is_system),
          activeDiscounts: snapshot.discounts,
          isInitialDataLoaded: true,
        })
      },

      /** Stale data is still good enough to sell from. */
      shouldRefreshData: (dataset) => get().getDataFreshness(dataset) === 'expired',

      getDataFreshness(dataset) {
        const lastSync = get()[lastSyncFields[dataset]]
        if (!lastSync) return 'expired'
        const { fresh, stale } = freshnessWindows[dataset]
        const age = Date.now() - lastSync
        return age <= fresh ? 'fresh' : age <= stale ? 'stale' : 'expired'
      },

      clearDataCache: () => set(initialState),
    }),
    {
      name: 'pos-data-cache',
      version: 2,
      storage: createJSONStorage(() => persistedStoreStorage),
      partialize: (state) =>
        Object.fromEntries(
          Object.keys(bookkeeping).map((field) => [field, state[field as keyof typeof bookkeeping]]),
        ) as typeof bookkeeping,
    },
  ),
)

resetAtSignOut(() => usePOSDataStore.getState().clearDataCache(), usePOSDataStore)
