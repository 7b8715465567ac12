import { createAudioPlayer } from 'expo-audio'

/** A slow browser has loaded the sound by then. */
const RELEASE_AFTER_MS = 15_000

/** A device without sound must not fail a sale. */
function play(sound: number): void {
  try {
    const player = createAudioPlayer(sound)
    setTimeout(() => {
      // On Android, `remove` only takes the player off the library's list.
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

/** Two low tones, unlike a scanner's beep: whoever scans looks at the goods, not at the screen. */
export const playRefusalSound = () => play(require('../../../../assets/sounds/refusal.wav'))
