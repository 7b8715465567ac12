export { CashPay as default } from '@/components/payment-addresses/CashPay'
