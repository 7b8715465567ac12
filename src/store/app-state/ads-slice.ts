import type { StateCreator } from 'zustand'

const notLoaded = { isLoading: false, isLoaded: false }

const noAds = {
  admobReady: notLoaded,
  interstitial: notLoaded,
  rewarded: notLoaded,
  appOpen: notLoaded,
  banner: notLoaded,
}

type AdType = keyof typeof noAds

export interface AdsSlice {
  admob: typeof noAds

  setAdmobReady(isLoaded: boolean): void
  setAdLoading(ad: { adType: AdType; isLoading: boolean }): void
  setAdLoaded(ad: { adType: AdType; isLoaded: boolean }): void
}

export const adsSlice: StateCreator<AdsSlice> = (set) => {
  const update = (adType: AdType, change: Partial<typeof notLoaded>) =>
    set(({ admob }) => ({ admob: { ...admob, [adType]: { ...admob[adType], ...change } } }))

  return {
    admob: noAds,

    setAdmobReady: (isLoaded) => update('admobReady', { isLoading: false, isLoaded }),
    setAdLoading: ({ adType, isLoading }) => update(adType, { isLoading }),
    setAdLoaded: ({ adType, isLoaded }) => update(adType, { isLoaded }),
  }
}
