import { deviceType, DeviceType } from 'expo-device'

export const isTabletDevice = () => deviceType === DeviceType.TABLET
