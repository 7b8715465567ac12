import { useState } from 'react'
import { StyleSheet } from 'react-native'

import { Button } from '@/components/ui/Button'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { PickerSheet } from '@/components/ui/list/PickerSheet'
import { type ListSearch, QueryList } from '@/components/ui/list/QueryList'
import type { QueryState } from '@/components/ui/list/QueryView'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { getExpenseTypeInfo } from '@/services/domain/expense-service/categories'
import { remainingOf } from '@/services/domain/expense-service/figures'
import { useExpenseStore } from '@/store/useExpenseStore'
import type { Expense, ExpenseFilter, ExpenseSort } from '@/types/expense'
import { capitalized } from '@/utils/names'

import { VendorAvatar } from '../vendor/VendorAvatar'
import { dueDayOf, isPartlyPaid, listBills, statusOf, vendorNameOf } from './bills'

const FILTERS = [
  { value: 'all', label: 'All Bills' },
  { value: 'outstanding', label: 'Outstanding' },
  { value: 'paid', label: 'Paid' },
  { value: 'overdue', label: 'Overdue' },
] as const

const ORDERS = [
  { value: 'oldest', label: 'Oldest First' },
  { value: 'newest', label: 'Newest First' },
  { value: 'amount', label: 'Amount (High to Low)' },
] as const

const NONE = { iconName: 'receipt-outline', title: 'No bills found' } as const

interface BillListProps {
  query: QueryState<Expense[]>
  search: Pick<ListSearch<Expense>, 'onChange'> & { value: string }
  onSelect: (bill: Expense) => void
}

export function BillList({ query, search, onSelect }: BillListProps) {
  const { expenseFilter, expenseSortBy, selectedExpense, setExpenseFilter, setExpenseSortBy } =
    useExpenseStore()
  const [sheet, setSheet] = useState<'filter' | 'sort' | null>(null)
  const close = () => setSheet(null)
  return (
    <>
      <QueryList
        query={query}
        rows={listBills(query.data, search.value, expenseSortBy)}
        keyOf={({ id }) => id}
        search={{ ...search, noMatch: NONE }}
        empty={NONE}
        header={
          <Row gap="sm" padding="sm">
            <Button
              fill
              compact
              variant="secondary"
              label={`Filter ${capitalized(expenseFilter)}`}
              onPress={() => setSheet('filter')}
            />
            <Button
              fill
              compact
              variant="secondary"
              label={`Sort ${capitalized(expenseSortBy)}`}
              onPress={() => setSheet('sort')}
            />
          </Row>
        }
        renderRow={(bill) => (
          <BillRow bill={bill} isSelected={bill.id === selectedExpense?.id} onPress={() => onSelect(bill)} />
        )}
      />
      {sheet === 'filter' && (
        <PickerSheet<ExpenseFilter>
          title="Filter Bills"
          choices={FILTERS}
          value={expenseFilter}
          onPick={setExpenseFilter}
          onClose={close}
        />
      )}
      {sheet === 'sort' && (
        <PickerSheet<ExpenseSort>
          title="Sort Bills"
          choices={ORDERS}
          value={expenseSortBy}
          onPick={setExpenseSortBy}
          onClose={close}
        />
      )}
    </>
  )
}

function BillRow({ bill, ...row }: { bill: Expense; isSelected: boolean; onPress: () => void }) {
  const money = useCurrencyFormatter()
  const name = vendorNameOf(bill)
  const status = statusOf(bill)
  const type = getExpenseTypeInfo(bill.expense_type)
  return (
    <SettingRow
      {...row}
      accessibilityLabel={`${name}, Due ${dueDayOf(bill)}, ${money(bill.amount)}, ${status.label}`}
      leading={<VendorAvatar name={name} />}
      title={name}
      subtitle={`Due ${dueDayOf(bill)}${type ? `\n${type.shortName}` : ''}`}
      trailing={
        <Column gap={0} style={styles.figures}>
          <Label kind="strong" figure>
            {money(bill.amount)}
          </Label>
          {bill.status !== 'partial' && (
            <Label kind="caption" tone={status.tone}>
              {status.label}
            </Label>
          )}
          {isPartlyPaid(bill) && (
            <>
              <Label kind="caption" tone="success">{`Paid: ${money(bill.paid_amount)}`}</Label>
              <Label kind="caption" tone="danger">{`Left: ${money(remainingOf(bill))}`}</Label>
            </>
          )}
        </Column>
      }
    />
  )
}

const styles = StyleSheet.create({ figures: { alignItems: 'flex-end' } })
