/** A browser has no such permission to ask for. */
export async function requestTrackingPermission(): Promise<string> {
  return 'denied'
}
