import type { Permission } from './permissions'

// Android's permissions do not exist in a browser, so none can be missing.
export const getApiLevel = (): number => 0

export const hasPermission = async (_name: Permission): Promise<boolean> => true

export const askForPermissions = async (_names: Permission[]): Promise<Permission[]> => []

export async function openAppSettings(): Promise<void> {
  throw new Error('A browser has no settings page for this app.')
}
