export { MobilePaymentScreen as default } from '@/components/payment-addresses/MobilePaymentScreen'
