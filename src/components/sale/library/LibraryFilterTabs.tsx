import { LinearGradient } from 'expo-linear-gradient'
import { memo, useRef, useState } from 'react'
import { ScrollView, StyleSheet, Text, View, type LayoutRectangle } from 'react-native'

import { PressableOpacity } from '@/components/ui/PressableOpacity'
import { BRAND_ACCENT } from '@/constants/Colors'
import { Fonts } from '@/constants/Fonts'
import { usePalette } from '@/hooks/theme/usePalette'
import { usePosLayout } from '@/hooks/layout/usePosLayout'
import type { Category } from '@/types/catalog'

import { useNewSale } from '../useNewSale'
import { sideRoom } from './side-room'
import { fadesOf, offsetToShow, type PillRow } from './pill-scroll'

interface LibraryFilterTabsProps {
  categories: Category[]
  activeCategory: string | null
  onCategoryPress: (id: string) => void
}

export function LibraryFilterTabs({ categories, activeCategory, onCategoryPress }: LibraryFilterTabsProps) {
  const palette = usePalette()
  const { isTablet } = usePosLayout()
  const scroller = useRef<ScrollView>(null)
  const pills = useRef(new Map<string, LayoutRectangle>())
  const row = useRef<PillRow>({ offset: 0, barWidth: 0, contentWidth: 0 })
  const [hasMoreLeft, setMoreLeft] = useState(false)
  const [hasMoreRight, setMoreRight] = useState(false)

  const measure = (change: Partial<PillRow>) => {
    row.current = { ...row.current, ...change }
    const { left, right } = fadesOf(row.current)
    setMoreLeft(left)
    setMoreRight(right)
  }
  const press = (id: string) => {
    onCategoryPress(id)
    const x = offsetToShow(pills.current.get(id), row.current)
    if (x !== null) scroller.current?.scrollTo({ x, animated: true })
  }
  useNewSale(() => scroller.current?.scrollTo({ x: 0, animated: false }))
  const place = (id: string, layout: LayoutRectangle) => void pills.current.set(id, layout)

  const { background, borderColor } = palette
  return (
    <View style={[styles.bar, { borderColor }]}>
      <ScrollView
        ref={scroller}
        horizontal
        role="tablist"
        aria-label="Categories"
        keyboardShouldPersistTaps="handled"
        showsHorizontalScrollIndicator={false}
        scrollEventThrottle={16}
        onScroll={({ nativeEvent }) => measure({ offset: nativeEvent.contentOffset.x })}
        onLayout={({ nativeEvent }) => measure({ barWidth: nativeEvent.layout.width })}
        onContentSizeChange={(contentWidth) => measure({ contentWidth })}
        contentContainerStyle={[styles.pills, { paddingHorizontal: sideRoom(isTablet) }]}
      >
        {categories.map(({ id, name }) => (
          <Pill
            key={id}
            id={id}
            name={name}
            isActive={id === activeCategory}
            onPress={press}
            onPlace={place}
          />
        ))}
      </ScrollView>
      {hasMoreLeft && (
        <LinearGradient
          colors={[background, `${background}00`]}
          {...FADE}
          style={[styles.fade, styles.left]}
        />
      )}
      {hasMoreRight && (
        <LinearGradient
          colors={[`${background}00`, background]}
          {...FADE}
          style={[styles.fade, styles.right]}
        />
      )}
    </View>
  )
}

const FADE = { start: { x: 0, y: 0 }, end: { x: 1, y: 0 } }

interface PillProps {
  id: string
  name: string
  isActive: boolean
  onPress: (id: string) => void
  onPlace: (id: string, layout: LayoutRectangle) => void
}

/** A shop may have hundreds: a change of category draws two of them. */
const Pill = memo(function Pill({ id, name, isActive, onPress, onPlace }: PillProps) {
  const { button, text } = usePalette()
  return (
    <PressableOpacity
      accessibilityRole="tab"
      aria-selected={isActive}
      onPress={() => onPress(id)}
      onLayout={({ nativeEvent }) => onPlace(id, nativeEvent.layout)}
      style={[styles.pill, { backgroundColor: isActive ? BRAND_ACCENT : button }]}
    >
      <Text numberOfLines={1} style={[styles.name, isActive ? styles.active : { color: `${text}99` }]}>
        {name}
      </Text>
    </PressableOpacity>
  )
})

const styles = StyleSheet.create({
  bar: { borderTopWidth: StyleSheet.hairlineWidth },
  pills: { gap: 8, paddingVertical: 10 },
  pill: { height: 40, justifyContent: 'center', paddingHorizontal: 18, borderRadius: 20 },
  name: { maxWidth: 220, fontSize: 15, fontFamily: Fonts.regular },
  active: { color: '#ffffff', fontFamily: Fonts.bold },
  fade: { position: 'absolute', top: 0, bottom: 0, width: 24, pointerEvents: 'none' },
  left: { left: 0 },
  right: { right: 0 },
})
