import type { Permission } from './permissions'

/** Tests set the answers here, and see what was asked. */
export const permissionState = {
  apiLevel: 34,
  refused: [] as Permission[],
  asked: [] as Permission[],
  settingsOpened: 0,
}

export const getApiLevel = (): number => permissionState.apiLevel

export const hasPermission = async (name: Permission) => !permissionState.refused.includes(name)

export async function askForPermissions(names: Permission[]): Promise<Permission[]> {
  permissionState.asked.push(...names)
  return names.filter((name) => permissionState.refused.includes(name))
}

export async function openAppSettings(): Promise<void> {
  permissionState.settingsOpened++
}
