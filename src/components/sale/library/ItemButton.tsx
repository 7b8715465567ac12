import type { ReactNode } from 'react'
import { StyleSheet, type StyleProp, type ViewStyle } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import type { CatalogItem } from '@/types/catalog'

export interface ShownItem {
  item: CatalogItem
  price: string
  isSoldOut: boolean
  onPress: () => void
}

interface ItemButtonProps extends ShownItem {
  style: StyleProp<ViewStyle>
  children: ReactNode
}

/** A sold-out item is dimmed but can be tapped: the cashier then learns why it is not added. */
export function ItemButton({ item, price, isSoldOut, onPress, style, children }: ItemButtonProps) {
  return (
    <PressableOpacity
      variant="active"
      accessibilityLabel={`${item.name}, ${isSoldOut ? 'sold out' : price}`}
      onPress={onPress}
      style={[style, isSoldOut && styles.soldOut]}
    >
      {children}
    </PressableOpacity>
  )
}

const styles = StyleSheet.create({ soldOut: { opacity: 0.55 } })
