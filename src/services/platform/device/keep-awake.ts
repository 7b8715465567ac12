import { activateKeepAwakeAsync, deactivateKeepAwake } from 'expo-keep-awake'

const TAG = 'zolva-pos'

export const keepScreenAwake = (): Promise<void> => activateKeepAwakeAsync(TAG)

export const letScreenSleep = (): Promise<void> => deactivateKeepAwake(TAG)
