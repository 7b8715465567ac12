import { Linking, PermissionsAndroid, Platform, type Permission } from 'react-native'

export type { Permission }

export const getApiLevel = (): number => Number(Platform.Version)

/** Does not ask the user. */
export const hasPermission = (name: Permission): Promise<boolean> => PermissionsAndroid.check(name)

/** Asks for all at once and returns those that were refused. */
export async function askForPermissions(names: Permission[]): Promise<Permission[]> {
  const answers = await PermissionsAndroid.requestMultiple(names)
  return names.filter((name) => answers[name] !== 'granted')
}

export const openAppSettings = (): Promise<void> => Linking.openSettings()
