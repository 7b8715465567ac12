interface Arrival {
  /** The first segment of the route: where the user is now. */
  group: string
  hasSession: boolean
  /** Signed up just now, without a business profile yet. */
  isNewOwner: boolean
  isOnline: boolean
}

/** Where somebody is sent who has just arrived, signed in or out. Null when they are where they belong. */
export function findLanding({ group, hasSession, isNewOwner, isOnline }: Arrival) {
  // These lead on by themselves: after a mailed link, a new password comes before the register.
  if (group === 'callback' || group === '+not-found') return null
  if (!hasSession) return group === '(no-auth)' ? null : '/(no-auth)/onboarding'
  if (group === '(no-auth)') return '/(auth)/(tabs)'
  // The wizard saves to the backend.
  if (isNewOwner) return isOnline ? '/complete-profile' : '/(auth)/(tabs)'
  return group === '(auth)' ? null : '/(auth)/(tabs)'
}
