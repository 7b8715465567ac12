export { CashPay as default } from '@/components/payments/CashPay'
