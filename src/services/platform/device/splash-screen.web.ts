/** The picture is in `public/index.html`, beneath everything that the app draws. */
export const hideSplashScreen = async (): Promise<void> => document.getElementById('splash')?.remove()

export const holdSplashScreen = async (): Promise<void> => undefined
