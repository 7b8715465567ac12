export { MorePaymentMethodsScreen as default } from '@/components/payments/MorePaymentMethodsScreen'
