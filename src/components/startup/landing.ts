interface Arrival {
  /** The first segment of the route: where the user is now. */
  group: string
  /** The second one. */
  screen?: string
  hasSession: boolean
  /** Signed up just now, without a business profile yet. */
  isNewOwner: boolean
  isOnline: boolean
}

/** A mailed link or code signs in before its screens are done: a new password or the wizard comes first. */
export const leadsOnByItself = (group?: string, screen?: string): boolean =>
  group === 'callback' || (group === '(no-auth)' && (screen === 'otp' || screen === 'reset-password'))

/** Where somebody is sent who has just arrived, signed in or out. Null when they are where they belong. */
export function findLanding({ group, screen, hasSession, isNewOwner, isOnline }: Arrival) {
  if (leadsOnByItself(group, screen) || group === '+not-found') return null
  if (!hasSession) return group === '(no-auth)' ? null : '/(no-auth)/onboarding'
  if (group === '(no-auth)') return '/(auth)/(tabs)'
  if (screen === 'complete-profile') return null
  // The wizard saves to the backend.
  if (isNewOwner) return isOnline ? '/complete-profile' : '/(auth)/(tabs)'
  return group === '(auth)' ? null : '/(auth)/(tabs)'
}
