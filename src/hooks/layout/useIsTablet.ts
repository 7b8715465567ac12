import { useWindowDimensions } from 'react-native'

import { isTabletDevice } from '@/services/platform/device/device-info'

const TABLET_MIN_WIDTH = 768

/** Follows the window: a phone's app in a wide browser window is laid out as on a tablet. */
export function useIsTablet() {
  const { width } = useWindowDimensions()
  return isTabletDevice() || width >= TABLET_MIN_WIDTH
}
