/** The picture of `public/index.html`, which is there before the first script. It lies beneath all that the app draws. */
export const hideSplashScreen = async (): Promise<void> => document.getElementById('splash')?.remove()

export const holdSplashScreen = async (): Promise<void> => undefined
