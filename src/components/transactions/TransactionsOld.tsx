import { useState } from 'react'

import { MasterDetail } from '@/components/ui/screen/MasterDetail'
import { Screen } from '@/components/ui/screen/Screen'
import { useIsTablet } from '@/hooks/layout/useIsTablet'
import { useTransactionEvents, useTransactions } from '@/hooks/queries/useTransactions'
import { useIsInFront } from '@/hooks/useIsInFront'
import { useTransactionStore } from '@/store/useTransactionStore'

import { isWaiting } from './details/payment-status'
import { TransactionList } from './tab/TransactionList'
import { useSelection } from './tab/useSelection'
import { TransactionDetailsPanel } from './TransactionDetailsPanel'

/** The transactions tab. */
export function TransactionsOld() {
  const isTablet = useIsTablet()
  const isInFront = useIsInFront()
  const history = useTransactions(isInFront)
  useTransactionEvents()
  const records = useTransactionStore((state) => state.filteredTransactions)
  const { selected, isChosen, choose } = useSelection(records)

  // On a phone the details cover the list: another sale must not take the place of the one that was opened.
  const [isOpen, setOpen] = useState(false)
  if (isOpen && !(isInFront && isChosen)) setOpen(false)
  const close = () => setOpen(false)

  return (
    <Screen>
      <MasterDetail
        masterWidth={400}
        master={
          <TransactionList
            history={history}
            records={records}
            selected={isTablet ? selected : null}
            onSelect={(record) => setOpen(choose(record))}
          />
        }
        detail={
          selected &&
          (isTablet || isOpen) && (
            <TransactionDetailsPanel
              payment={selected}
              loading={isTablet && history.isLoading && !isWaiting(selected)}
              displayMode={isTablet ? 'panel' : 'modal'}
              onClose={close}
            />
          )
        }
        placeholder={<TransactionDetailsPanel payment={null} />}
        onCloseDetail={close}
      />
    </Screen>
  )
}
