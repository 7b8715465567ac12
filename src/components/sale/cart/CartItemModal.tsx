import { useState } from 'react'
import { StyleSheet, View } from 'react-native'

import { Button } from '@/components/ui/Button'
import { CenteredModalSheet } from '@/components/ui/CenteredModalSheet'
import { KeyboardScrollView } from '@/components/ui/form/KeyboardScrollView'
import { TextField } from '@/components/ui/form/TextField'
import { useModifierGroupsForItem } from '@/hooks/queries/useModifiers'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePaymentModalLayout } from '@/hooks/layout/usePaymentModalLayout'
import { usePOSCart } from '@/hooks/usePOSCart'
import { usePreloadedUnits } from '@/hooks/queries/usePreloadedCatalog'
import { grossAmountOf, lineDiscountOf, unitPriceOf } from '@/services/domain/cart/cart-line'
import type { POSCart } from '@/services/domain/cart/cart-store'
import type { CartLine } from '@/types/cart'
import { toCents } from '@/utils/money'
import { capitalized } from '@/utils/names'

import { EditCartModifiersModal } from '../pickers/EditCartModifiersModal'
import { ItemDiscountModal } from '../pickers/ItemDiscountModal'
import { CardText, EditorCard } from './EditorCard'
import { LineDiscountCard } from './LineDiscountCard'
import { ModifiersCard } from './ModifiersCard'
import { PriceCard } from './PriceCard'
import { QuantityCard } from './QuantityCard'

interface LineEditorProps {
  /** As the cart has it now. */
  item: CartLine
  onClose: () => void
  /** False when the cart refuses. 0 takes the line away. */
  onUpdateQuantity: POSCart['updateItemQuantity']
  onUpdatePrice: (lineId: string, price: number) => void
  onUpdateNote: (lineId: string, note: string) => void
  /** False when the cart refuses. */
  onRemoveItem: (lineId: string) => boolean
}

interface CartItemModalProps extends Omit<LineEditorProps, 'item'> {
  visible: boolean
  item?: CartLine
}

/** Edits one line of the cart, which takes each change at once. */
export function CartItemModal({ visible, item, ...editor }: CartItemModalProps) {
  return visible && item ? <LineEditor key={item.id} item={item} {...editor} /> : null
}

function LineEditor({ item, onClose, ...update }: LineEditorProps) {
  const { sheetPaddingHorizontal, insets } = usePaymentModalLayout()
  const formatMoney = useCurrencyFormatter()
  const { data: units } = usePreloadedUnits()
  const { data: modifierGroups = [] } = useModifierGroupsForItem(item.item_id)
  const applyItemDiscount = usePOSCart((cart) => cart.applyItemDiscount)
  const applyItemManualDiscount = usePOSCart((cart) => cart.applyItemManualDiscount)
  const removeItemDiscount = usePOSCart((cart) => cart.removeItemDiscount)
  const updateItemModifiers = usePOSCart((cart) => cart.updateItemModifiers)
  const [picker, setPicker] = useState<'modifiers' | 'discount' | null>(null)
  const closePicker = () => setPicker(null)
  const [isPriced, setPriced] = useState(true)

  const { id, name, modifiers = [] } = item
  const lineTotal = formatMoney(grossAmountOf(item))
  const handleRemove = () => {
    if (update.onRemoveItem(id)) onClose()
  }

  return (
    <>
      <CenteredModalSheet
        visible
        onClose={onClose}
        title={capitalized(name)}
        subtitle={lineTotal}
        footer={
          <View style={styles.footer}>
            <View style={styles.remove}>
              <Button
                label="Remove"
                accessibilityLabel={`Remove ${name}`}
                variant="danger"
                onPress={handleRemove}
              />
            </View>
            <View style={styles.save}>
              <Button
                label={`Save ${lineTotal}`}
                disabled={!isPriced && 'Please enter a valid price.'}
                onPress={onClose}
              />
            </View>
          </View>
        }
      >
        <KeyboardScrollView
          contentContainerStyle={[
            styles.content,
            {
              paddingHorizontal: sheetPaddingHorizontal,
              paddingBottom: Math.max(insets.bottom, 16) + 20,
            },
          ]}
        >
          <PriceCard
            line={item}
            unit={units.find((unit) => unit.id === item.unit_id)?.abbreviation ?? 'unit'}
            onChange={(price) => update.onUpdatePrice(id, price)}
            onTyped={setPriced}
          />
          {(modifierGroups.length > 0 || modifiers.length > 0) && (
            <ModifiersCard line={item} onEdit={() => setPicker('modifiers')} />
          )}
          <QuantityCard
            quantity={item.quantity}
            onChange={(quantity, tell) => update.onUpdateQuantity(id, quantity, tell)}
          />
          <LineDiscountCard line={item} onEdit={() => setPicker('discount')} />
          <EditorCard title="Note">
            <TextField
              accessibilityLabel="Note"
              placeholder="e.g. No tomato, extra cheese"
              multiline
              numberOfLines={4}
              value={item.note ?? ''}
              onChangeText={(note) => update.onUpdateNote(id, note)}
            />
          </EditorCard>
          {item.description ? (
            <EditorCard title="Item description">
              <CardText>{item.description}</CardText>
            </EditorCard>
          ) : null}
        </KeyboardScrollView>
      </CenteredModalSheet>
      <EditCartModifiersModal
        visible={picker === 'modifiers'}
        itemId={item.item_id}
        itemName={name}
        initialModifiers={modifiers}
        onSave={(chosen) => updateItemModifiers(id, chosen)}
        onClose={closePicker}
      />
      <ItemDiscountModal
        visible={picker === 'discount'}
        currentItemDiscount={item.itemDiscount}
        // A ticket stores the amount of a discount, but not which one it was.
        currentManualDiscount={item.itemDiscount?.id ? 0 : toCents(lineDiscountOf(item)) / 100}
        itemPrice={unitPriceOf(item)}
        itemQuantity={item.quantity}
        onSelectDiscount={(discount) => applyItemDiscount(id, discount)}
        onApplyManualDiscount={(amount) => applyItemManualDiscount(id, amount)}
        onRemoveDiscount={() => removeItemDiscount(id)}
        onClose={closePicker}
      />
    </>
  )
}

const styles = StyleSheet.create({
  content: { gap: 16, paddingTop: 16 },
  footer: { flexDirection: 'row', gap: 12 },
  remove: { flex: 1 },
  save: { flex: 2 },
})
