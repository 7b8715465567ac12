export { ReconciliationScreen as default } from '@/components/transactions/ReconciliationScreen'
