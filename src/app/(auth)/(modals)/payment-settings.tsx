export { PaymentSettingsScreen as default } from '@/components/payments/PaymentSettingsScreen'
