/*
 * Switches between the list of ingredients and their stock movements. One tab state serves both
 * layouts: a tablet shows the choices as rows beside the content, other devices as segments above
 * it. The movements also get a callback that sets this state, so they can lead back to the
 * recipes.
 */
import { useState } from 'react'

import { Segments } from '@/components/ui/form/Segments'
import { Column } from '@/components/ui/layout'
import { MasterDetail } from '@/components/ui/screen/MasterDetail'
import { Screen } from '@/components/ui/screen/Screen'
import { SettingRow } from '@/components/ui/screen/SettingRow'
import { useIsTablet } from '@/hooks/layout/useIsTablet'

import { RecipesTab } from './RecipesTab'
import { StockMovementsTab } from './StockMovementsTab'

const TABS = [
  { value: 'recipes', label: 'Recipes' },
  { value: 'stockMovements', label: 'Stock Movements' },
]

/** Raw ingredients, not the items that are sold. */
export function InventoryScreen() {
  const isTablet = useIsTablet()
  const [tab, setTab] = useState('recipes')
  // Every value but "recipes" shows the movements, so a third tab needs a branch here. The tab
  // that is left unmounts and loses its local state.
  const content =
    tab === 'recipes' ? <RecipesTab /> : <StockMovementsTab onViewRecipes={() => setTab('recipes')} />
  const entries = TABS.map(({ value, label }) => (
    <SettingRow key={value} title={label} isSelected={value === tab} onPress={() => setTab(value)} />
  ))

  return (
    <Screen title="Inventory">
      {isTablet ? (
        <MasterDetail master={entries} masterWidth={260} detail={content} />
      ) : (
        <>
          <Column padding="sm">
            <Segments choices={TABS} value={tab} onChange={setTab} />
          </Column>
          {content}
        </>
      )}
    </Screen>
  )
}
