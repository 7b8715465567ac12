import { StyleSheet } from 'react-native'

import { RotatingLoader } from '@/components/ui/RotatingLoader'
import { ThemedText } from '@/components/ui/ThemedText'
import { Fonts } from '@/constants/Fonts'
import { useModifierGroupsForItem } from '@/hooks/queries/useModifiers'
import { useCurrencyFormatter } from '@/hooks/useCurrencyFormatter'
import { modifiersTotalOf } from '@/services/domain/cart/cart-line'
import { defaultSelection, groupRuleLabel } from '@/services/domain/cart/modifier-rules'
import type { CartLineModifier } from '@/types/cart'
import type { CatalogItem, ItemVariation } from '@/types/catalog'
import type { ModifierGroup } from '@/types/modifier'

import { activeVariationsOf } from '../library/item-offer'
import { AddToCartSheet } from './AddToCartSheet'
import { ChoiceRow } from '@/components/ui/form/ChoiceRow'
import { ModifierGroupSection } from './ModifierGroupSection'
import { PickerSection } from '@/components/ui/form/PickerSection'
import { QuantityStepper } from '@/components/ui/form/QuantityStepper'
import { useModifierChoice } from './useModifierChoice'
import { useVariationChoice } from './useVariationChoice'

interface CustomizationProps {
  item: CatalogItem
  /** The scanned variation, which is then preselected. */
  scanned?: ItemVariation
  onClose: () => void
  /** False when the cart refuses the line. The sheet then stays as it is. */
  onAddToCart: (
    item: CatalogItem,
    variation: ItemVariation,
    quantity: number,
    modifiers: CartLineModifier[],
  ) => boolean
}

const NO_GROUPS: ModifierGroup[] = []

/** Variation, options and quantity of an item that comes with modifier groups. */
export function ItemCustomizationModal({ visible, ...sheet }: CustomizationProps & { visible: boolean }) {
  return visible ? <Customization {...sheet} /> : null
}

function Customization({ item, scanned, onClose, onAddToCart }: CustomizationProps) {
  const formatMoney = useCurrencyFormatter()
  const { data: groups = NO_GROUPS, isLoading } = useModifierGroupsForItem(item.id)
  const options = useModifierChoice(groups, groups, defaultSelection(groups))
  const choice = useVariationChoice(item, undefined, scanned)
  const { variation, quantity } = choice
  const variations = activeVariationsOf(item)

  const unitPrice = (variation?.price ?? item.price ?? 0) + modifiersTotalOf(options.modifiers)
  const price = formatMoney(unitPrice * quantity)
  const add = () => {
    if (variation && onAddToCart(item, variation, quantity, options.modifiers)) onClose()
  }

  return (
    <AddToCartSheet
      itemName={item.name}
      price={price}
      addLabel={options.unmetGroup ? `Choose ${options.unmetGroup.name}` : `Add ${price}`}
      canAdd={choice.canAdd && !options.unmetGroup && !isLoading}
      onAdd={add}
      onClose={onClose}
    >
      {variations.length > 1 && (
        <PickerSection title="CHOOSE ONE" role="radiogroup">
          {variations.map((offered) => {
            const isSoldOut = choice.isSoldOut(offered)
            const detail = isSoldOut ? 'Out of stock' : formatMoney(offered.price)
            return (
              <ChoiceRow
                key={offered.id}
                label={`${offered.name} ${detail}`}
                role="radio"
                isChosen={offered.id === variation?.id}
                isDimmed={isSoldOut}
                onPress={() => choice.choose(offered)}
              >
                <ThemedText style={styles.name}>{offered.name}</ThemedText>
                <ThemedText style={styles.price}>{detail}</ThemedText>
              </ChoiceRow>
            )
          })}
        </PickerSection>
      )}
      {isLoading && <RotatingLoader size={28} style={styles.loader} />}
      {groups.map((group) => (
        <ModifierGroupSection
          key={group.id}
          group={group}
          title={group.name.toUpperCase()}
          rule={groupRuleLabel(group)}
          selection={options.selection}
          onToggle={options.toggle}
        />
      ))}
      <QuantityStepper quantity={quantity} onChange={choice.changeQuantity} />
    </AddToCartSheet>
  )
}

const styles = StyleSheet.create({
  name: { flex: 1, fontSize: 16, fontFamily: Fonts.semiBold },
  price: { fontSize: 15, fontFamily: Fonts.bold, fontVariant: ['tabular-nums'] },
  loader: { alignSelf: 'center' },
})
