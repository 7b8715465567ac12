import { useEffect, useRef, useState } from 'react'

import { saleKeyOf } from '@/services/domain/transactions/history'
import { useTransactionStore } from '@/store/useTransactionStore'
import type { TransactionRecord } from '@/types/transaction'

/** If the selection has just moved by itself, a tap within this time was aimed at the list as it was before. */
const GUARD_MS = 100

/** The sale that the user chose while it is listed, else the one that was selected, else the newest. */
export function useSelection(records: TransactionRecord[]) {
  const lastSelected = useTransactionStore((state) => state.selectedTransaction)
  const [chosenKey, setChosenKey] = useState<string | null>(null)
  const movedAt = useRef(0)

  const find = (key: string | null) => records.find((record) => saleKeyOf(record) === key)
  const chosen = find(chosenKey)
  const selected = chosen ?? find(lastSelected && saleKeyOf(lastSelected)) ?? records[0] ?? null
  const defaultKey = !chosen && selected && saleKeyOf(selected)

  useEffect(() => useTransactionStore.getState().setSelectedTransaction(selected), [selected])
  useEffect(() => {
    if (defaultKey) movedAt.current = Date.now()
  }, [defaultKey])

  /** False when the tap is ignored. */
  function choose(record: TransactionRecord): boolean {
    if (Date.now() - movedAt.current < GUARD_MS) return false
    setChosenKey(saleKeyOf(record))
    return true
  }

  return { selected, isChosen: chosen !== undefined, choose }
}
