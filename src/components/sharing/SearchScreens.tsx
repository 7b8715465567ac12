import { ScrollView, StyleSheet, View } from 'react-native'
import { useStore } from 'zustand'

import { Row } from '@/components/ui/layout'
import { Screen } from '@/components/ui/screen/Screen'
import { Searchbar } from '@/components/ui/spare/Searchbar'
import { handleBack } from '@/services/domain/app-functions'
import { store } from '@/store/app-state'

/** Its text outlives the screens, and is the same on both. */
function SharedSearchbar() {
  const { search, setQuery } = useStore(store)
  return <Searchbar value={search.query} onChangeText={setQuery} />
}

export const Search = () => (
  <Screen title="Search" onClose={handleBack}>
    <SharedSearchbar />
  </Screen>
)

const PLACEHOLDER_COLORS = Array.from({ length: 30 }, (_, index) => `hsl(${(index * 137) % 360}, 45%, 65%)`)

export const SearchScreen = () => (
  <Screen>
    <SharedSearchbar />
    <ScrollView keyboardShouldPersistTaps="handled">
      <Row wrap gap={0}>
        {PLACEHOLDER_COLORS.map((backgroundColor) => (
          <View key={backgroundColor} style={[styles.cell, { backgroundColor }]} />
        ))}
      </Row>
    </ScrollView>
  </Screen>
)

const styles = StyleSheet.create({ cell: { width: '33.33%', aspectRatio: 1 } })
