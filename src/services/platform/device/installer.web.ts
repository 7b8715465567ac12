export const updatesUnavailableReason =
  'A browser has no updates to install. Reload the page to get the newest version.'

export const getCacheDirectory = () => null

const refuse = () => Promise.reject(new Error(updatesUnavailableReason))

export const deleteFile = refuse
export const downloadFile = refuse
export const getPackageArchiveInfo = refuse
export const getInstalledPackageInfo = refuse
export const openInstaller = refuse
export const openInstallPermissionSettings = refuse
