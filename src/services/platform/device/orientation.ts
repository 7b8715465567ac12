import { lockAsync, OrientationLock } from 'expo-screen-orientation'

export const lockOrientation = (orientation: 'landscape' | 'portrait'): Promise<void> =>
  lockAsync(orientation === 'landscape' ? OrientationLock.LANDSCAPE : OrientationLock.PORTRAIT_UP)
