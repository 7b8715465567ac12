/*
 * Shows one line of a ticket that is being split, with a stepper for how much of it moves. It
 * keeps no quantity itself: a step is turned by stepMove into the new quantity, not the
 * difference, and the parent answers with a new row.
 */
import { StyleSheet, View } from 'react-native'

import { Stepper } from '@/components/ui/form/Stepper'
import { Label } from '@/components/ui/Label'
import { Row } from '@/components/ui/layout'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { StatusBadge } from '@/components/ui/StatusBadge'
import { TOUCH_SIZE } from '@/constants/layout'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { lineNamesOf } from '@/services/domain/ticket-service/records'

import { type SplitRow, stepMove } from './split-plan'

interface SplitLineRowProps {
  row: SplitRow
  disabled: boolean
  onMove: (quantity: number) => void
}

export function SplitLineRow({ row, disabled, onMove }: SplitLineRowProps) {
  const money = useCurrencyFormatter()
  // The stepper runs from 0 to the line's full quantity, so a whole line may move; that something
  // stays on the ticket is checked over all lines by the dialog. With move 1 and keep 2 the
  // caption reads "Move 1 · Keep 2", and with move 0 it is left out.
  const { line, move, keep } = row
  // An empty variation is dropped along with its separator.
  const { item_name, variation_name } = lineNamesOf(line)
  return (
    <SettingRow
      title={[item_name || 'Item', variation_name].filter(Boolean).join(' · ')}
      isSelected={move > 0}
      note={
        <>
          {line.note ? (
            <Label kind="caption" tone="muted" numberOfLines={1}>
              {line.note}
            </Label>
          ) : null}
          <Row gap="xs" wrap>
            <StatusBadge label={`x${line.quantity}`} />
            <Label kind="caption" figure>
              {money(line.total_price)}
            </Label>
            {move > 0 && <Label kind="caption" tone="primary" figure>{`Move ${move} · Keep ${keep}`}</Label>}
          </Row>
        </>
      }
      actions={
        <View style={styles.stepper}>
          <Stepper
            name="quantity"
            canDecrease={!disabled && move > 0}
            canIncrease={!disabled && move < line.quantity}
            onStep={(by) => onMove(stepMove(row, by))}
          >
            <Label kind="heading" center figure>
              {move}
            </Label>
          </Stepper>
        </View>
      }
    />
  )
}

/**
 * A fixed width keeps the steppers aligned from row to row, however many digits they show.
 */
const styles = StyleSheet.create({ stepper: { width: 3.25 * TOUCH_SIZE } })
