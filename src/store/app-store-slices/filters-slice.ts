import type { StateCreator } from 'zustand'

export interface Filters {
  /** One text for every list of the items area. */
  searchQuery: string
  selectedCategoryId: string | null
  includeInactive: boolean
  sortBy: string
  sortOrder: 'asc' | 'desc'
}

export interface FiltersSlice {
  filters: Filters

  setSearchQuery(searchQuery: string): void
  setSelectedCategory(selectedCategoryId: string | null): void
  setIncludeInactive(includeInactive: boolean): void
  setSortBy(sortBy: string): void
  setSortOrder(sortOrder: Filters['sortOrder']): void
  resetFilters(): void
}

const noFilters: Filters = {
  searchQuery: '',
  selectedCategoryId: null,
  includeInactive: false,
  sortBy: 'name',
  sortOrder: 'asc',
}

export const createFiltersSlice: StateCreator<FiltersSlice> = (set) => {
  const update = (change: Partial<Filters>) => set(({ filters }) => ({ filters: { ...filters, ...change } }))

  return {
    filters: noFilters,

    setSearchQuery: (searchQuery) => update({ searchQuery }),
    setSelectedCategory: (selectedCategoryId) => update({ selectedCategoryId }),
    setIncludeInactive: (includeInactive) => update({ includeInactive }),
    setSortBy: (sortBy) => update({ sortBy }),
    setSortOrder: (sortOrder) => update({ sortOrder }),
    resetFilters: () => set({ filters: noFilters }),
  }
}
