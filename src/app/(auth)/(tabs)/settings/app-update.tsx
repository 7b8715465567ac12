export { AppUpdateSettingsScreen as default } from '@/components/settings/AppUpdateSettingsScreen'
