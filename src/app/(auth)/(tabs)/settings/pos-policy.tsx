export { PosPolicySettingsScreen as default } from '@/components/locations/PosPolicySettingsScreen'
