import { AppState } from 'react-native'

/** A state that the platform does not know yet counts as the foreground: somebody has just opened the app. */
const isInFront = (state: string) => state !== 'background' && state !== 'inactive'

export const isAppInForeground = (): boolean => isInFront(AppState.currentState)

/** May tell the same twice. In a browser, the foreground is a visible tab. Gives the function that stops it. */
export function onAppStateChange(listener: (isInForeground: boolean) => void): () => void {
  const subscription = AppState.addEventListener('change', (state) => listener(isInFront(state)))
  return () => subscription?.remove()
}
