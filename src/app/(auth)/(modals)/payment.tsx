export { PaymentMethodsScreen as default } from '@/components/payment-addresses/PaymentMethodsScreen'
