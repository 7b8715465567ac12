export { CheckoutSettingsScreen as default } from '@/components/settings/CheckoutSettingsScreen'
