import { ScrollView, StyleSheet, Text, View } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { BRAND_ACCENT } from '@/constants/Colors'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'
import { usePosLayout } from '@/hooks/layout/usePosLayout'
import type { Category } from '@/types/catalog'

import { sideRoom } from './side-room'

interface SubcategoryStripProps {
  subcategories: Category[]
  activeSubcategory: string | null
  setActiveSubcategory: (id: string | null) => void
}

export function SubcategoryStrip({
  subcategories,
  activeSubcategory,
  setActiveSubcategory,
}: SubcategoryStripProps) {
  const { text, mutedText, borderColor } = usePalette()
  const { isTablet } = usePosLayout()
  if (subcategories.length === 0) return null

  return (
    <View style={[styles.strip, { borderColor }]}>
      <ScrollView
        horizontal
        role="tablist"
        aria-label="Subcategories"
        keyboardShouldPersistTaps="handled"
        showsHorizontalScrollIndicator={false}
        contentContainerStyle={[styles.tabs, { paddingHorizontal: sideRoom(isTablet) }]}
      >
        {[{ id: null, name: 'ALL ITEMS' }, ...subcategories].map(({ id, name }) => {
          const isActive = id === activeSubcategory
          return (
            <PressableOpacity
              key={id}
              accessibilityRole="tab"
              aria-selected={isActive}
              onPress={() => setActiveSubcategory(id)}
              style={[styles.tab, isActive && styles.underlined]}
            >
              <Text
                numberOfLines={1}
                style={[styles.name, isActive ? [styles.active, { color: text }] : { color: mutedText }]}
              >
                {name}
              </Text>
            </PressableOpacity>
          )
        })}
      </ScrollView>
    </View>
  )
}

const styles = StyleSheet.create({
  strip: { borderBottomWidth: StyleSheet.hairlineWidth },
  tabs: { gap: 24 },
  tab: { height: 44, justifyContent: 'center', borderBottomWidth: 2, borderColor: 'transparent' },
  underlined: { borderColor: BRAND_ACCENT },
  name: { maxWidth: 220, fontSize: 14, fontFamily: Fonts.regular },
  active: { fontFamily: Fonts.bold },
})
