import { impactAsync, ImpactFeedbackStyle, selectionAsync } from 'expo-haptics'
import { Vibration } from 'react-native'

/** A device without vibration must not fail a tap. */
const tick = (started: Promise<void>) =>
  void started.catch((error) => console.debug('No haptic tick:', error))

export const selectionTick = () => tick(selectionAsync())

/** Stronger, for removing something. */
export const removalTick = () => tick(impactAsync(ImpactFeedbackStyle.Medium))

/** Tells without a look at the screen that something was refused. */
export const vibrateRefusal = () => Vibration.vibrate(400)
