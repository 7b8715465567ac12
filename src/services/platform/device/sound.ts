import { createAudioPlayer } from 'expo-audio'

const RELEASE_AFTER_MS = 2000

/** A device that cannot play it does not fail a sale. */
function play(sound: number): void {
  try {
    const player = createAudioPlayer(sound)
    setTimeout(() => {
      // On Android the first only takes it off the library's list.
      player.remove()
      player.release()
    }, RELEASE_AFTER_MS)
    player.play()
  } catch (error) {
    console.warn('Could not play a sound:', error)
  }
}

/** A short bell. */
export const playSuccessSound = () => play(require('../../../../assets/sounds/success.wav'))

/** Two low tones, unlike the beep of a scanner: whoever scans looks at the goods. */
export const playRefusalSound = () => play(require('../../../../assets/sounds/refusal.wav'))
