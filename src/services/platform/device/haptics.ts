import { impactAsync, ImpactFeedbackStyle, selectionAsync } from 'expo-haptics'
import { Vibration } from 'react-native'

/** Nobody waits for the tick, and a device that cannot give one does not fail a tap. */
const tick = (given: Promise<void>) => void given.catch((error) => console.debug('No haptic tick:', error))

export const selectionTick = () => tick(selectionAsync())

/** Stronger, for what takes something away. */
export const removalTick = () => tick(impactAsync(ImpactFeedbackStyle.Medium))

/** Felt without looking: something was refused. */
export const vibrateRefusal = () => Vibration.vibrate(400)
