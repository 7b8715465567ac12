import type { Ref } from 'react'
import { View, type LayoutChangeEvent, type ViewProps } from 'react-native'

/**
 * FlashList 2.0 throws when a row tells its size after the list has become shorter, and on a device that ends the
 * app. To be removed with a version that ignores such a row.
 */
export function ListCell({ ref, style, children, onLayout }: ViewProps & { ref?: Ref<View> }) {
  function tellSize(event: LayoutChangeEvent) {
    try {
      if (onLayout) onLayout(event)
    } catch (error) {
      console.warn('[ListCell] The size of a row came too late:', error)
    }
  }
  return (
    <View ref={ref} style={style} onLayout={tellSize}>
      {children}
    </View>
  )
}
