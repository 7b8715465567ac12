export { FinalizePaymentScreen as default } from '@/components/payment-addresses/FinalizePaymentScreen'
