import { selectionAsync } from 'expo-haptics'

/** Nobody waits for the tick, and a device that cannot give one does not fail a tap. */
export function selectionTick() {
  selectionAsync().catch((error) => console.debug('No haptic tick:', error))
}
