export { PaymentMethodsScreen as default } from '@/components/payments/PaymentMethodsScreen'
