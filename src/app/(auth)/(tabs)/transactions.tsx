export { TransactionsOld as default } from '@/components/transactions/TransactionsOld'
