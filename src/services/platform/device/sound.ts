import { createAudioPlayer } from 'expo-audio'

const RELEASE_AFTER_MS = 2000

/** A short bell. A device that cannot play it does not fail a sale. */
export function playSuccessSound(): void {
  try {
    const player = createAudioPlayer(require('../../../../assets/sounds/success.wav'))
    setTimeout(() => {
      // On Android the first only takes it off the library's list.
      player.remove()
      player.release()
    }, RELEASE_AFTER_MS)
    player.play()
  } catch (error) {
    console.warn('Could not play success sound:', error)
  }
}
