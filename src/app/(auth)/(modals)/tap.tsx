export { TapPay as default } from '@/components/payment-addresses/TapPay'
