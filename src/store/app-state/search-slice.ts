import { createSlice, type PayloadAction } from '@reduxjs/toolkit'

interface SearchState {
  query: string
  results: unknown[]
  isFocused: boolean
}

const initialState: SearchState = { query: '', results: [], isFocused: false }

export const searchSlice = createSlice({
  name: 'search',
  initialState,
  reducers: {
    setQuery: (state, { payload }: PayloadAction<string>) => {
      state.query = payload
    },
    setResults: (state, { payload }: PayloadAction<unknown[]>) => {
      state.results = payload
    },
    clearResults: (state) => {
      state.results = []
    },
    setIsFocused: (state, { payload }: PayloadAction<boolean>) => {
      state.isFocused = payload
    },
  },
})

export const { setQuery, setResults, clearResults, setIsFocused } = searchSlice.actions
