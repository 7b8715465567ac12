export { MobileMoneyScreen as default } from '@/components/payments/MobileMoneyModal'
