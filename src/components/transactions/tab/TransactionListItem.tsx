import { format } from 'date-fns/format'
import { memo } from 'react'

import { Avatar } from '@/components/ui/Avatar'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { StatusBadge } from '@/components/ui/StatusBadge'
import type { TransactionRecord } from '@/types/transaction'
import { formatTeamMemberName } from '@/utils/names'

import { findMoneyBadge, isWaiting } from '../details/payment-status'
import { getTransactionDescription } from './description'

const OFFLINE = { label: 'OFFLINE', tone: 'warning', icon: 'cloud-offline-outline' } as const

interface TransactionListItemProps {
  item: TransactionRecord
  isSelected: boolean
  onPress: (item: TransactionRecord) => void
  formatPrice: (amount: number) => string
}

export const TransactionListItem = memo(function TransactionListItem({
  item,
  isSelected,
  onPress,
  formatPrice,
}: TransactionListItemProps) {
  const amount = formatPrice(item.amount)
  const description = getTransactionDescription(item)
  const server = formatTeamMemberName(item.teamMember)
  const time = format(item.created_at, 'HH:mm')
  const badges = [findMoneyBadge(item), isWaiting(item) ? OFFLINE : null].filter((badge) => badge !== null)
  return (
    <SettingRow
      leading={<Avatar square name="" icon="receipt-outline" />}
      title={amount}
      accessibilityLabel={[amount, ...badges.map(({ label }) => label), description, time].join(', ')}
      note={
        <Column gap="xs">
          <Label kind="caption" numberOfLines={1}>
            {description}
          </Label>
          {server ? (
            <Label kind="caption" tone="muted" numberOfLines={1}>
              Served by {server}
            </Label>
          ) : null}
          {badges.length > 0 && (
            <Row wrap gap="xs">
              {badges.map((badge) => (
                <StatusBadge key={badge.label} {...badge} />
              ))}
            </Row>
          )}
        </Column>
      }
      value={time}
      trailing={false}
      tone={isSelected ? 'primary' : 'plain'}
      isSelected={isSelected}
      onPress={() => onPress(item)}
    />
  )
})
