import { createSlice, type PayloadAction } from '@reduxjs/toolkit'

const notLoaded = { isLoading: false, isLoaded: false }

const initialState = {
  admobReady: notLoaded,
  interstitial: notLoaded,
  rewarded: notLoaded,
  appOpen: notLoaded,
  banner: notLoaded,
}

type AdType = keyof typeof initialState

export const adsSlice = createSlice({
  name: 'admob',
  initialState,
  reducers: {
    setAdmobReady: (state, { payload }: PayloadAction<boolean>) => {
      state.admobReady = { isLoading: false, isLoaded: payload }
    },
    setAdLoading: (state, { payload }: PayloadAction<{ adType: AdType; isLoading: boolean }>) => {
      state[payload.adType].isLoading = payload.isLoading
    },
    setAdLoaded: (state, { payload }: PayloadAction<{ adType: AdType; isLoaded: boolean }>) => {
      state[payload.adType].isLoaded = payload.isLoaded
    },
  },
})

export const { setAdmobReady, setAdLoading, setAdLoaded } = adsSlice.actions
