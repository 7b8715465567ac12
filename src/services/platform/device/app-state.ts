import { AppState } from 'react-native'

/** While the app starts, its state is unknown. Somebody has just opened it, so it is in front. */
const isInFront = (state: string) => state !== 'background' && state !== 'inactive'

export const isAppInForeground = (): boolean => isInFront(AppState.currentState)

/** May report a state twice. In a browser, a visible tab is in the foreground. Returns the function that stops it. */
export function onAppStateChange(listener: (isInForeground: boolean) => void): () => void {
  const subscription = AppState.addEventListener('change', (state) => listener(isInFront(state)))
  return () => subscription?.remove()
}
