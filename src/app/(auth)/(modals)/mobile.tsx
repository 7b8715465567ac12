export { MobilePaymentScreen as default } from '@/components/payments/MobilePaymentScreen'
