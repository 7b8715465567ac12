export { ExpenseScreen as default } from '@/components/expenses/ExpenseScreen'
