import { StyleSheet } from 'react-native'

import { Avatar } from '@/components/ui/Avatar'
import { Icon } from '@/components/ui/Icon'
import { Label } from '@/components/ui/Label'
import { Column, Row } from '@/components/ui/layout'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { formatModifierLabel, parsePaymentItemModifiers } from '@/services/domain/transactions/line-modifiers'
import type { TransactionLine } from '@/types/transaction'

import type { Wording } from './wordings'

export function SoldLine({ line, wording }: { line: TransactionLine; wording: Wording }) {
  const formatMoney = useCurrencyFormatter()
  const { name, count, caption } = wording.line(line, formatMoney)
  const discount = line.discount_amount ?? 0
  const isDiscounted = discount > 0
  return (
    <Row padding="md">
      <Avatar square name={name} imageUrl={line.itemImage} color={line.itemTileColor} />
      <Column fill gap={0}>
        <Row gap="xs">
          <Label kind="strong" numberOfLines={2} style={styles.name}>
            {name}
          </Label>
          {count && (
            <Label figure tone="muted">
              {count}
            </Label>
          )}
          {isDiscounted && <Icon name="pricetag" size={14} tone="warning" />}
        </Row>
        {caption ? (
          <Label kind="caption" tone="muted">
            {caption}
          </Label>
        ) : null}
        {parsePaymentItemModifiers(line.modifiers).map((modifier, index) => (
          <Label key={index} kind="caption" tone="muted">
            {formatModifierLabel(modifier, formatMoney)}
          </Label>
        ))}
        {isDiscounted && (
          <Row wrap gap="xs">
            {/* Not the unit price times the quantity, which leaves the add-ons out. */}
            <Label kind="caption" tone="muted" figure style={styles.struck}>
              {formatMoney(line.total_price + discount)}
            </Label>
            <Label kind="caption" tone="warning" figure>
              -{formatMoney(discount)}
            </Label>
          </Row>
        )}
      </Column>
      <Label figure kind={isDiscounted ? 'strong' : 'body'} tone={isDiscounted ? 'success' : 'plain'}>
        {formatMoney(line.total_price)}
      </Label>
    </Row>
  )
}

const styles = StyleSheet.create({
  name: { flexShrink: 1, minWidth: 0 },
  struck: { textDecorationLine: 'line-through' },
})
