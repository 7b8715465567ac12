export { TransactionDetailScreen as default } from '@/components/transactions/TransactionDetailScreen'
