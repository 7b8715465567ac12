import type { StateCreator } from 'zustand'

export interface SearchSlice {
  search: { query: string; results: unknown[]; isFocused: boolean }

  setQuery(query: string): void
  setResults(results: unknown[]): void
  clearResults(): void
  setIsFocused(isFocused: boolean): void
}

export const searchSlice: StateCreator<SearchSlice> = (set) => {
  const update = (change: Partial<SearchSlice['search']>) =>
    set(({ search }) => ({ search: { ...search, ...change } }))

  return {
    search: { query: '', results: [], isFocused: false },

    setQuery: (query) => update({ query }),
    setResults: (results) => update({ results }),
    clearResults: () => update({ results: [] }),
    setIsFocused: (isFocused) => update({ isFocused }),
  }
}
