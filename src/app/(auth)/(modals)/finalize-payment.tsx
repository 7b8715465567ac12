export { FinalizePaymentScreen as default } from '@/components/payments/FinalizePaymentScreen'
