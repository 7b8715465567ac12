import Ionicons from '@expo/vector-icons/Ionicons'
import { StyleSheet, View } from 'react-native'

import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { usePalette } from '@/hooks/theme/usePalette'
import { getAvailableStock } from '@/services/domain/cart/line-stock'
import { showAlert } from '@/services/platform/device/alert'
import type { CatalogItem, ItemVariation } from '@/types/catalog'

import { AddToCartSheet } from './AddToCartSheet'
import { ChoiceRow } from '@/components/ui/form/ChoiceRow'
import { PickerSection } from '@/components/ui/form/PickerSection'
import { QuantityStepper } from '@/components/ui/form/QuantityStepper'
import { useVariationChoice } from './useVariationChoice'

interface VariationSelectionProps {
  item: CatalogItem
  onClose: () => void
  /** False when the cart refuses the line. The picker then stays as it is. */
  onAddToCart: (item: CatalogItem, variation: ItemVariation, quantity: number) => boolean
}

/** Which variation of an item without modifier groups, and how many. */
export function VariationSelectionModal({
  visible,
  ...picker
}: VariationSelectionProps & { visible: boolean }) {
  return visible && picker.item.variations?.length ? <VariationSelection {...picker} /> : null
}

function VariationSelection({ item, onClose, onAddToCart }: VariationSelectionProps) {
  const { primary, text } = usePalette()
  const formatMoney = useCurrencyFormatter()
  const { variations = [] } = item
  const choice = useVariationChoice(item, variations[0])
  const { variation, quantity } = choice

  const price = formatMoney((variation?.price ?? 0) * quantity)
  const changeQuantity = (next: (previous: number) => number) => {
    const wanted = next(quantity)
    if (wanted < 0) return
    if (variation && wanted > choice.cap(wanted)) {
      showAlert('Insufficient stock', `Only ${getAvailableStock(item, variation)} units available.`)
    }
    choice.changeQuantity(next)
  }
  const add = () => {
    if (variation && onAddToCart(item, variation, quantity)) onClose()
  }

  return (
    <AddToCartSheet
      itemName={item.name}
      price={price}
      addLabel={`Add ${price}`}
      canAdd={choice.canAdd}
      onAdd={add}
      onClose={onClose}
    >
      <PickerSection title={`${item.name.toUpperCase()} CHOOSE ONE`} role="radiogroup">
        {variations.map((offered) => {
          const isChosen = offered.id === variation?.id
          const isSoldOut = choice.isSoldOut(offered)
          const detail = isSoldOut ? 'Out of stock' : formatMoney(offered.price)
          return (
            <ChoiceRow
              key={offered.id}
              label={`${offered.name} ${detail}`}
              role="radio"
              isChosen={isChosen}
              isDimmed={isSoldOut}
              onPress={() => choice.choose(offered)}
            >
              <View style={styles.texts}>
                <ThemedText style={styles.name}>{offered.name}</ThemedText>
                <ThemedText style={styles.detail}>{detail}</ThemedText>
              </View>
              <Ionicons
                name={isChosen ? 'checkmark-circle' : 'ellipse-outline'}
                size={24}
                color={isChosen ? primary : `${text}80`}
              />
            </ChoiceRow>
          )
        })}
      </PickerSection>
      <QuantityStepper quantity={quantity} onChange={changeQuantity} />
    </AddToCartSheet>
  )
}

const styles = StyleSheet.create({
  texts: { flex: 1, gap: 2 },
  name: { fontSize: 16, fontFamily: Fonts.semiBold },
  detail: { fontSize: 14, opacity: 0.7, fontVariant: ['tabular-nums'] },
})
