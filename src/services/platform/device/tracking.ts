import { requestTrackingPermissionsAsync } from 'expo-tracking-transparency'

/** Asks the user once; later calls give the remembered answer. */
export async function requestTrackingPermission(): Promise<string> {
  const { status } = await requestTrackingPermissionsAsync()
  return status
}
