// In a browser the layouts are fetched after the router has begun to listen, and Back must be heard before it.
import '@/services/platform/device/back'
import '@/services/platform/device/screen-files'
import { whenSettingsAreThere } from '@/services/platform/device/lasting-storage'

// eslint-disable-next-line @typescript-eslint/no-require-imports -- an `import` would be evaluated at once
whenSettingsAreThere(() => require('expo-router/entry'))
