/** Android has each setting on the disk at once. */
export const whenSettingsAreThere = (start: () => void): void => start()
