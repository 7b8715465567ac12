import { BackHandler } from 'react-native'

/**
 * Calls the handler for the system's Back, in place of the navigation, until the returned function is called. Of
 * several handlers only the newest is called.
 */
export function takeBack(handler: () => void): () => void {
  const subscription = BackHandler.addEventListener('hardwareBackPress', () => {
    handler()
    return true
  })
  return () => subscription.remove()
}
