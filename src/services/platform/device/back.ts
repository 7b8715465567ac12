import { BackHandler } from 'react-native'

/**
 * Takes the system's Back from the navigation until the returned function is called. Of several handlers only
 * the newest hears it.
 */
export function takeBack(handler: () => void): () => void {
  const subscription = BackHandler.addEventListener('hardwareBackPress', () => {
    handler()
    return true
  })
  return () => subscription.remove()
}
