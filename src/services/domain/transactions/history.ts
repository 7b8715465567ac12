import { isLocalPaymentId } from '@/services/domain/payments/local-payment-id'
import {
  changeOnBackend,
  changeOnDevice,
  type PaymentChange,
} from '@/services/domain/payments/stored-payments'
import { requireOwner } from '@/services/domain/shared/owner'
import type { TransactionRecord, TransactionScope } from '@/types/transaction'

import { fetchTransactions, findBackendSale, type TransactionPage } from './backend-sales'
import { findDeviceSale, listUnsettledSales, listWaitingSales } from './device-sales'

export interface HistoryFilter extends TransactionScope {
  searchQuery: string
  online: boolean
}

export interface HistoryPage extends TransactionPage {
  /** What waited on this device just before the backend was asked. */
  waiting?: TransactionRecord[]
}

export async function readHistoryPage(filter: HistoryFilter, offset: number): Promise<HistoryPage> {
  if (!filter.online) {
    const payments = await listUnsettledSales(filter)
    return { payments, offset, totalCount: payments.length }
  }
  // This is read first: a sale that is sent in between is then found twice, not never.
  const waiting = offset === 0 ? await listWaitingSales(filter) : undefined
  return { ...(await fetchTransactions(filter, offset)), waiting }
}

export function nextOffsetOf({ offset, payments, totalCount }: HistoryPage): number | undefined {
  const next = offset + payments.length
  return next < totalCount ? next : undefined
}

/** Stays the same when a sale is sent, unlike its id. */
export const saleKeyOf = ({ client_txn_id, id }: TransactionRecord): string => client_txn_id ?? String(id)

/** Each sale once, newest first. Of a sale that both have, the backend's record is taken. */
export function mergeHistory(
  pages: HistoryPage[],
  waitingNow: TransactionRecord[] = [],
): TransactionRecord[] {
  const sales = new Map<string, TransactionRecord>()
  for (const sale of [
    ...pages.flatMap((page) => page.payments),
    ...waitingNow,
    ...(pages[0]?.waiting ?? []),
  ]) {
    if (!sales.has(saleKeyOf(sale))) sales.set(saleKeyOf(sale), sale)
  }
  return [...sales.values()]
    .map((sale) => ({ sale, time: Date.parse(sale.created_at) || 0 }))
    .sort((a, b) => b.time - a.time)
    .map(({ sale }) => sale)
}

/** Null for a missing sale, and for one of a member other than `teamMemberId`. */
export async function findTransaction(idText: string, teamMemberId: string | null) {
  if (!/^\d{1,15}$/.test(idText)) return null
  const id = Number(idText)
  return isLocalPaymentId(id) ? findDeviceSale(id, teamMemberId) : findBackendSale(id, teamMemberId)
}

/** Throws unless the payment was changed. */
export async function changeTransaction(id: number, updates: PaymentChange): Promise<void> {
  const change = isLocalPaymentId(id) ? changeOnDevice : changeOnBackend
  if (!(await change(await requireOwner(), { id }, updates))) throw new Error('Payment not found')
}
