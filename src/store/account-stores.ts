const resets: (() => unknown)[] = []

/** A store that holds an account's data says so right where it is made, and how it is emptied. */
export const resetAtSignOut = (reset: () => unknown): void => void resets.push(reset)

export function resetAccountStores(): void {
  for (const reset of resets) reset()
}
