/*
 * Shows the transaction sheet as a route, which handleBack leaves when it closes.
 */
import { TransactionInfoSheet } from '@/components/transactions/TransactionInfoSheet'
import { handleBack } from '@/services/domain/app-functions'

export default function TransactionInfoRoute() {
  return <TransactionInfoSheet customClose={handleBack} />
}
