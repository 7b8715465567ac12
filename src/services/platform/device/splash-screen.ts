import { hideAsync, preventAutoHideAsync } from 'expo-splash-screen'

/** The picture that the platform shows while the app loads. */
export const holdSplashScreen = async (): Promise<void> => void (await preventAutoHideAsync())

export const hideSplashScreen = (): Promise<void> => hideAsync()
