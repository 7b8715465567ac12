import { requestTrackingPermissionsAsync } from 'expo-tracking-transparency'

/** Asks the user once. Later calls return the same answer. */
export async function requestTrackingPermission(): Promise<string> {
  const { status } = await requestTrackingPermissionsAsync()
  return status
}
