export { SettingsLayout as default } from '@/components/settings/SettingsLayout'

// A screen opened by its address goes back to the hub.
export const unstable_settings = { initialRouteName: 'index' }
