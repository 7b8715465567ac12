/** The sounds that would have been played, for tests. */
export const playedSounds: string[] = []

export function playSuccessSound(): void {
  playedSounds.push('success')
}

export function playRefusalSound(): void {
  playedSounds.push('refusal')
}
