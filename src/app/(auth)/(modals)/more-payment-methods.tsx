export { MorePaymentMethodsScreen as default } from '@/components/payment-addresses/MorePaymentMethodsScreen'
