/*
 * Puts a bar with two segments above the stack of discount routes. The bar's value is fixed to
 * "discounts", so pressing that segment does nothing, while "Items" leaves this stack. The routes
 * are painted in the palette's background colour.
 */
import { router } from 'expo-router'

import { RouteStack } from '@/components/navigation/RouteStack'
import { Segments } from '@/components/ui/form/Segments'
import { Column } from '@/components/ui/layout'
import { Screen } from '@/components/ui/screen/Screen'
import { usePalette } from '@/hooks/theme/usePalette'

/**
 * The value 'index' is compared by name in `onChange` below, so the two must be changed together.
 */
const TABS = [
  { value: 'index', label: 'Items' },
  { value: 'discounts', label: 'Discounts' },
]

/** Only the discounts live in this folder: "Items" leads to the register's own tab. */
export function ItemsTabLayout() {
  const { background } = usePalette()
  return (
    <Screen>
      <Column padding="sm">
        <Segments
          choices={TABS}
          value="discounts"
          onChange={(tab) => tab === 'index' && router.dismissTo('/(auth)/(tabs)/items')}
        />
      </Column>
      <RouteStack common={{ contentStyle: { backgroundColor: background } }} />
    </Screen>
  )
}
