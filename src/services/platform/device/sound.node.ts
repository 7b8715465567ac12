/** There is nobody to hear them: what was played stays here. */
export const playedSounds: string[] = []

export function playSuccessSound(): void {
  playedSounds.push('success')
}

export function playRefusalSound(): void {
  playedSounds.push('refusal')
}
