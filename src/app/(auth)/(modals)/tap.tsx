export { TapPay as default } from '@/components/payments/TapPay'
