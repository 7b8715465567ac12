import { Linking, PermissionsAndroid, Platform, type Permission } from 'react-native'

export type { Permission }

export const getApiLevel = (): number => Number(Platform.Version)

/** Only looks: the user sees nothing. */
export const hasPermission = (name: Permission): Promise<boolean> => PermissionsAndroid.check(name)

/** Asks for all in one request, and answers those that were refused. */
export async function askForPermissions(names: Permission[]): Promise<Permission[]> {
  const answers = await PermissionsAndroid.requestMultiple(names)
  return names.filter((name) => answers[name] !== 'granted')
}

export const openAppSettings = (): Promise<void> => Linking.openSettings()
