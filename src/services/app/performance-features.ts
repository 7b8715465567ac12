import { settings } from '@/constants/settings'

/** Switches of newer ways to store, recover and sync. Lower layers read them from the settings. */
export const { performanceFeatures } = settings
